/** A scroll's text in two parts that join back to it exactly: `front + body`. */
interface FrontMatter {
  /** The block as it stands in the file, fences included; '' when there is none. */
  readonly front: string;
  /** The lines between the fences. */
  readonly inner: string;
  readonly body: string;
  /** The top-level `key: value` lines in their order; none for a legacy block. */
  readonly props: readonly (readonly [key: string, value: string])[];
  /** A rich-text note of the old format, which must not be edited as Markdown. */
  readonly readOnly: boolean;
  /** Written by an old version for itself: kept, but not shown as properties. */
  readonly legacy: boolean;
}

const block = /^(\uFEFF?---\r?\n)((?:[^]*?\r?\n)??)---[ \t]*(?:\r?\n|$)/;
const property = /^(?!-\s)([^\s:#][^:]*):([^]*)$/;
const listItem = /^\s+-([^]*)$/;
const blankOrComment = /^\s*(?:#|$)/;

/** The block at the start of a text in its parts; none where two dividers hold words of the user's. */
function findBlock(text: string): { front: string; opening: string; inner: string } | null {
  const [front, opening, inner] = block.exec(text) ?? [];
  if (front === undefined || opening === undefined || inner === undefined) return null;
  const first = inner.split('\n').find((line) => !blankOrComment.test(line));
  const isFront = first === undefined ? inner.trim() === '' : isPropertyLine(first);
  return isFront ? { front, opening, inner } : null;
}

/** Parts a scroll's text into its front matter and what the user writes below it. */
export function parseFrontMatter(text: string): FrontMatter {
  const found = findBlock(text);
  if (!found) {
    return { front: '', inner: '', body: text, props: [], readOnly: false, legacy: false };
  }
  const { front, inner } = found;
  const legacy = /^vesk:/m.test(inner);
  return {
    front,
    inner,
    body: text.slice(front.length),
    props: legacy ? [] : properties(inner),
    readOnly: /^[ \t]*representation:[ \t]*html\b/m.test(inner),
    legacy,
  };
}

function properties(inner: string): [string, string][] {
  return inner.split('\n').flatMap((line) => {
    const [, key, value] = property.exec(line) ?? [];
    return key === undefined || value === undefined ? [] : [[key.trim(), value.trim()]];
  });
}

/** Whether a line between the fences begins a property, and isn't part of the value above it. */
export const isPropertyLine = (line: string): boolean => property.test(line);

/**
 * Puts a body below its front matter. A file may end with the closing fence; what is written then
 * begins on a line of its own.
 */
export function joinFrontMatter(front: string, body: string): string {
  const isOpen = front !== '' && !front.endsWith('\n') && body !== '';
  return isOpen ? `${front}\n${body}` : front + body;
}

/** How many lines the front matter takes, so where the body's first line stands in the file. */
export function frontLineCount(front: string): number {
  const lines = front.split('\n');
  return lines.at(-1) === '' ? lines.length - 1 : lines.length;
}

/** Reads the lines between the fences. Every value is a list; an empty one has no items. */
export function parseSimpleYaml(inner: string): Map<string, string[]> {
  const values = new Map<string, string[]>();
  let openList: string[] | undefined;
  for (const line of inner.split('\n')) {
    const item = openList && listItem.exec(line)?.[1]?.trim();
    if (openList && item !== undefined) {
      if (item !== '') openList.push(unquote(item));
      continue;
    }
    openList = undefined;
    const [, key, rest] = property.exec(line) ?? [];
    if (key === undefined || rest === undefined) continue;
    const value = rest.trim();
    const list = valueList(value);
    if (value === '') openList = list;
    values.set(key.trim(), list);
  }
  return values;
}

function valueList(value: string): string[] {
  if (value === '') return [];
  if (!value.startsWith('[') || !value.endsWith(']')) return [unquote(value)];
  return value
    .slice(1, -1)
    .split(',')
    .map(unquote)
    .filter((item) => item !== '');
}

/** The text without blanks around it and without the one pair of quotes that encloses it. */
export function unquote(text: string): string {
  const trimmed = text.trim();
  const quote = trimmed[0];
  const quoted = trimmed.length > 1 && (quote === '"' || quote === "'") && trimmed.endsWith(quote);
  return quoted ? trimmed.slice(1, -1) : trimmed;
}

/** The scroll's text with one property set; a scroll without front matter gets one. */
export function setFrontMatterKey(text: string, key: string, value: string): string {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n';
  const line = `${key}: ${value}`;
  const found = findBlock(text);
  if (!found) {
    const mark = text.startsWith('\uFEFF') ? '\uFEFF' : '';
    return [`${mark}---`, line, '---', text.slice(mark.length)].join(lineBreak);
  }
  const { opening, inner } = found;
  const lines = inner.split('\n');
  const index = lines.findIndex((other) => other.startsWith(`${key}:`));
  if (index < 0) lines.unshift(line + lineBreak.slice(0, -1));
  else lines[index] = line + (lines[index]?.endsWith('\r') ? '\r' : '');
  return opening + lines.join('\n') + text.slice(opening.length + inner.length);
}
