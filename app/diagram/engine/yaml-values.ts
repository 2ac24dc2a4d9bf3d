import { dataText, type DataMap, type DataValue } from './config';

/** The text ended inside a flow collection or a quoted text; more lines may finish it. */
export class UnfinishedFlow extends Error {
  constructor(place: string) {
    super(`YAML: unexpected end of the stream within a ${place}`);
  }
}

interface FlowValue<Value extends DataValue = DataValue> {
  readonly value: Value;
  /** Where the text goes on. */
  readonly next: number;
}

const deepestLevel = 64;

/** Counted from 0, in blocks as in flow collections. */
export function checkDepth(depth: number): void {
  if (depth > deepestLevel) throw new Error('YAML: nesting is too deep');
}

const plainEscapes = new Map([
  ['0', '\0'],
  ['a', '\x07'],
  ['b', '\b'],
  ['t', '\t'],
  ['n', '\n'],
  ['v', '\v'],
  ['f', '\f'],
  ['r', '\r'],
  ['e', '\x1b'],
  [' ', ' '],
  ['"', '"'],
  ['/', '/'],
  ['\\', '\\'],
  ['N', '\x85'],
  ['_', '\xa0'],
  ['L', '\u2028'],
  ['P', '\u2029'],
]);

/** The text up to a "#" that begins a comment: one outside quotes, at the start or after a blank. */
export function stripComment(text: string): string {
  let quote = '';
  for (let at = 0; at < text.length; at++) {
    const char = text[at] ?? '';
    if (quote) {
      if (char === quote) quote = '';
      else if (char === '\\' && quote === '"') at++;
    } else if (char === '"' || char === "'") {
      quote = char;
    } else if (char === '#' && (at === 0 || /[ \t]/.test(text[at - 1] ?? ''))) {
      return text.slice(0, at);
    }
  }
  return text;
}

/** The value of a plain text: null, a boolean, a number, or the text itself. */
export function typedScalar(text: string): null | boolean | number | string {
  if (/^(?:~|null|Null|NULL)?$/.test(text)) return null;
  if (/^(?:true|True|TRUE)$/.test(text)) return true;
  if (/^(?:false|False|FALSE)$/.test(text)) return false;
  if (!/^[-+.\d]/.test(text)) return text;
  if (/^[-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][-+]?\d+)?$/.test(text)) return Number(text);
  const [, sign, digits] = /^([-+]?)(0x[\da-fA-F]+|0o[0-7]+|0b[01]+)$/.exec(text) ?? [];
  if (digits) return sign === '-' ? -Number(digits) : Number(digits);
  if (/^[-+]?\.(?:inf|Inf|INF)$/.test(text)) return text.startsWith('-') ? -Infinity : Infinity;
  return /^\.(?:nan|NaN|NAN)$/.test(text) ? NaN : text;
}

/** A mapping's key as written, quotes included, as the text under which its value is kept. */
export const keyText = (written: string): string =>
  dataText(/^["']/.test(written) ? readFlow(written, 0, '', 0).value : typedScalar(written));

/** Reads a value of a flow collection; a plain one ends at one of the `stops`. */
export function readFlow(text: string, position: number, stops: string, depth: number): FlowValue {
  checkDepth(depth);
  const start = skipBlanks(text, position);
  switch (text.charAt(start)) {
    case '{':
      return readFlowMapping(text, start + 1, depth);
    case '[':
      return readFlowList(text, start + 1, depth);
    case '"': {
      const end = closingQuote(text, start, /["\\]/g);
      if (end < 0) throw new UnfinishedFlow('double quoted scalar');
      return { value: readDoubleQuoted(text.slice(start + 1, end)), next: end + 1 };
    }
    case "'": {
      const end = closingQuote(text, start, /'/g);
      if (end < 0) throw new UnfinishedFlow('single quoted scalar');
      return { value: foldLines(text.slice(start + 1, end).replaceAll("''", "'")), next: end + 1 };
    }
    default:
      return readPlain(text, start, stops);
  }
}

function skipBlanks(text: string, position: number): number {
  let at = position;
  for (; at < text.length; at++) {
    if (text[at] === '#' && (at === 0 || /\s/.test(text[at - 1] ?? ''))) at = lineEnd(text, at);
    if (!/[ \t\n\r]/.test(text[at] ?? ' ')) break;
  }
  return Math.min(at, text.length);
}

function lineEnd(text: string, position: number): number {
  const end = text.indexOf('\n', position);
  return end < 0 ? text.length : end;
}

/** The quote that closes the one at `start`; a backslash or a second quote keeps it open. */
function closingQuote(text: string, start: number, marks: RegExp): number {
  marks.lastIndex = start + 1;
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    const isEscape = mark[0] === '\\' || (mark[0] === "'" && text[mark.index + 1] === "'");
    if (!isEscape) return mark.index;
    marks.lastIndex = mark.index + 2;
  }
  return -1;
}

function readPlain(text: string, start: number, stops: string): FlowValue {
  let end = start;
  let next: number | undefined;
  for (; end < text.length; end++) {
    const char = text[end] ?? '';
    if (char === '#' && end > start && /\s/.test(text[end - 1] ?? '')) {
      next = lineEnd(text, end);
      break;
    }
    if (stops.includes(char) && (char !== ':' || /^[\s,[\]{}]?$/.test(text[end + 1] ?? ''))) break;
  }
  return { value: typedScalar(foldLines(text.slice(start, end).trim())), next: next ?? end };
}

function readFlowMapping(text: string, start: number, depth: number): FlowValue<DataMap> {
  const entries = new Map<string, DataValue>();
  const next = readEntries(text, start, '}', (at) => {
    const key = readFlow(text, at, ':,}', depth + 1);
    const colon = skipBlanks(text, key.next);
    const name = dataText(key.value);
    if (text[colon] !== ':') {
      entries.set(name, null);
      return key.next;
    }
    const entry = readFlow(text, colon + 1, ',}', depth + 1);
    entries.set(name, entry.value);
    return entry.next;
  });
  return { value: entries, next };
}

function readFlowList(text: string, start: number, depth: number): FlowValue<readonly DataValue[]> {
  const items: DataValue[] = [];
  const next = readEntries(text, start, ']', (at) => {
    const item = readFlow(text, at, ',]', depth + 1);
    items.push(item.value);
    return item.next;
  });
  return { value: items, next };
}

/** Reads entries between commas up to the closing mark; returns the place after it. */
function readEntries(
  text: string,
  start: number,
  close: string,
  readEntry: (at: number) => number,
): number {
  let at = start;
  for (let afterComma = true; ;) {
    at = skipBlanks(text, at);
    if (at >= text.length) throw new UnfinishedFlow('flow collection');
    if (text[at] === close) return at + 1;
    if (!afterComma) throw new Error('YAML: missed comma between flow collection entries');
    if (text[at] === ',') throw new Error("YAML: expected the node content, but found ','");
    at = skipBlanks(text, readEntry(at));
    afterComma = text[at] === ',';
    if (afterComma) at++;
  }
}

/** A single line feed becomes a blank, a run of them loses one; blanks around them go. */
function foldLines(text: string): string {
  if (!text.includes('\n')) return text;
  const lines = text.split('\n');
  return lines
    .map((line, index) => {
      const begun = index === 0 ? line : line.replace(/^[ \t]+/, '');
      return index === lines.length - 1 ? begun : begun.trimEnd();
    })
    .join('\n')
    .replace(/\n+/g, (run) => (run.length === 1 ? ' ' : run.slice(1)));
}

function readDoubleQuoted(text: string): string {
  if (!text.includes('\\')) return foldLines(text);
  // Escapes are taken in pairs, so that an escaped backslash at a line's end doesn't join the lines.
  const joined = text.replace(/\\(?:\n[ \t]*|[^\n])/g, (escape) =>
    escape[1] === '\n' ? '' : escape,
  );
  return foldLines(joined).replace(
    /\\(?:x([\da-fA-F]{2})|u([\da-fA-F]{4})|U([\da-fA-F]{8})|([^]?))/g,
    (_, two?: string, four?: string, eight?: string, char = '') => {
      const digits = two ?? four ?? eight;
      const code = digits === undefined ? undefined : Number.parseInt(digits, 16);
      const replacement =
        code === undefined
          ? plainEscapes.get(char)
          : code <= 0x10ffff
            ? String.fromCodePoint(code)
            : undefined;
      if (replacement === undefined) throw new Error('YAML: unknown escape sequence');
      return replacement;
    },
  );
}
