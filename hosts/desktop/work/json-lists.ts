/** The names that lead from the whole to a list or record in it. */
export type JsonPath = readonly string[];

interface LongerJson {
  readonly text: string;
  /** What wasn't there before, outermost first. */
  readonly made: readonly JsonPath[];
}

/** A value where it stands in its text. */
interface Part {
  readonly name?: string;
  /** Where it begins: its name, if it has one. */
  readonly from: number;
  readonly to: number;
  /** Whether it is a list or a record. */
  readonly holds?: 'values' | 'names' | undefined;
  /** What lies in it. */
  readonly parts: readonly Part[];
  /** Where the first of them stands, or would. */
  readonly start: number;
}

/**
 * Adds a value to the end of the list at the path, and makes what is missing on the way. All else in the text stays
 * as the user wrote it. Fails where something else is in the way.
 */
export function addToList(text: string, path: JsonPath, value: unknown): LongerJson {
  const whole = read(text);
  let place = whole;
  for (const [depth, name] of path.entries()) {
    if (place.holds !== 'names') throw new Error('There is no room for a list.');
    const next = place.parts.findLast((part) => part.name === name);
    if (next) {
      place = next;
      continue;
    }
    const missing = path.slice(depth + 1);
    const made = missing.reduceRight<unknown>((inner, each) => ({ [each]: inner }), [value]);
    return {
      text: append(text, place, depth + 1, made, name),
      made: path.slice(depth).map((_name, at) => path.slice(0, depth + at + 1)),
    };
  }
  if (place.holds !== 'values') throw new Error('There is no room for a list.');
  return { text: append(text, place, path.length + 1, value), made: [] };
}

/** Takes out what lies at the path; the last name may be the place in a list. The rest stays as it is. */
export function takeOut(text: string, path: readonly (string | number)[]): string {
  let holder = read(text);
  let place = holder;
  for (const name of path) {
    const next =
      typeof name === 'number'
        ? place.parts[name]
        : place.parts.findLast((part) => part.name === name);
    if (!next) return text;
    [holder, place] = [place, next];
  }
  const at = holder.parts.indexOf(place);
  const [before, after] = [holder.parts[at - 1], holder.parts[at + 1]];
  if (before) return text.slice(0, before.to) + text.slice(place.to);
  if (after) return text.slice(0, place.from) + text.slice(after.from);
  return text.slice(0, holder.start) + text.slice(place.to);
}

function append(text: string, place: Part, depth: number, value: unknown, name?: string): string {
  const last = place.parts.at(-1);
  const at = last?.to ?? place.start;
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  // A text without lines stays one.
  const step = /\n([ \t]+)/.exec(text)?.[1] ?? (text.trim().includes('\n') ? '  ' : '');
  const margin = step && lineEnd + step.repeat(depth);
  const written = JSON.stringify(value, null, step).replaceAll('\n', margin);
  const label = name === undefined ? '' : `${JSON.stringify(name)}:${step && ' '}`;
  return text.slice(0, at) + (last ? ',' : '') + margin + label + written + text.slice(at);
}

/** Fails for what is no JSON, such as a text with remarks. */
function read(text: string): Part {
  JSON.parse(text);
  const token = /\s*("(?:[^"\\]|\\.)*"|[{}[\],:]|[^\s{}[\],:"]+)/y;
  const next = (): { word: string; from: number; to: number } => {
    const word = token.exec(text)?.[1] ?? '';
    return { word, from: token.lastIndex - word.length, to: token.lastIndex };
  };
  const readPart = (first = next(), name?: string, from = first.from): Part => {
    const part = { ...(name !== undefined && { name }), from, start: first.to };
    const holds = first.word === '{' ? 'names' : first.word === '[' ? 'values' : undefined;
    const parts: Part[] = [];
    let last = first;
    while (holds && (last = next()).word !== (holds === 'names' ? '}' : ']')) {
      if (last.word === ',') continue;
      if (holds === 'values') parts.push(readPart(last));
      else {
        next(); // the colon
        parts.push(readPart(next(), String(JSON.parse(last.word)), last.from));
      }
    }
    return { ...part, to: last.to, holds, parts };
  };
  return readPart();
}
