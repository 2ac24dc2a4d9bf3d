/** What stands between the brackets of a quest's box. "X" is read as well as "x". */
export const boxMarks = { todo: ' ', doing: '/', done: 'x' } as const;

export type QuestStatus = keyof typeof boxMarks;

const statuses = new Map<string | undefined, QuestStatus>([
  [boxMarks.todo, 'todo'],
  [boxMarks.doing, 'doing'],
  [boxMarks.done, 'done'],
  ['X', 'done'],
]);

/** How long a box is. */
export const boxLength = 3;

/** What the box says that stands at this place of a text, null where there is none. */
export const boxAt = (text: string, at = 0): QuestStatus | null =>
  text[at] === '[' && text[at + 2] === ']' ? (statuses.get(text[at + 1]) ?? null) : null;

/** Where the parts of a list item stand in its line. */
export interface ListLine {
  /** "-", "*", "+", or a number with its sign, such as "1." */
  readonly marker: string;
  readonly markerAt: number;
  /** The item stands in a quote. */
  readonly quoted: boolean;
  /** Null for an item without a box. */
  readonly status: QuestStatus | null;
  /** Behind the marker and its blanks: here the box stands, or would. */
  readonly boxAt: number;
  /** Behind the box and the blank that belongs to it. */
  readonly wordsAt: number;
}

const head = /^([\s>]*)([-*+]|\d+[.)])[ \t]+/;

/** Reads a line as a list item, null when it is none. This is what an item looks like, everywhere. */
export function readListLine(line: string): ListLine | null {
  const [found, before = '', marker = ''] = head.exec(line) ?? [];
  if (found === undefined) return null;
  const at = found.length;
  const status = boxAt(line, at);
  const end = status === null ? at : at + boxLength;
  const hasBlank = status !== null && /[ \t]/.test(line.charAt(end));
  return {
    marker,
    markerAt: before.length,
    quoted: before.includes('>'),
    status,
    boxAt: at,
    wordsAt: hasBlank ? end + 1 : end,
  };
}

/** The item's line with another box; one that has none gets it before its words. */
export function withBox(line: string, { status, boxAt: at }: ListLine, next: QuestStatus): string {
  const rest = status === null ? ` ${line.slice(at)}` : line.slice(at + boxLength);
  return `${line.slice(0, at)}[${boxMarks[next]}]${rest}`;
}
