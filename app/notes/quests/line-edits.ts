import { questBlockEnd, readableLines } from '~/grammar/lines';
import { boxLength, readListLine, withBox, type QuestStatus } from '~/grammar/list-lines';

/** A line as a screen knows it. It is edited only while the scroll still holds it there. */
export interface KnownLine {
  readonly line: number;
  readonly raw: string;
}

const lineBreakOf = (text: string): '\r\n' | '\n' => (text.includes('\r\n') ? '\r\n' : '\n');

/** Changes one line and keeps its line end. Null when the line is another one now, or `rewrite` says so. */
export function editLineIfSame(
  text: string,
  { line, raw }: KnownLine,
  rewrite: (raw: string) => string | null,
): string | null {
  const lines = text.split('\n');
  const end = lines[line]?.endsWith('\r') ? '\r' : '';
  const next = lines[line] === raw + end ? rewrite(raw) : null;
  return next === null ? null : lines.with(line, next + end).join('\n');
}

/** Where the text behind a line's marker or box begins, with the blank before it. */
function headEnd(raw: string): number {
  const item = readListLine(raw);
  if (!item || item.quoted) return 0;
  const { status, boxAt, marker, markerAt } = item;
  return status === null ? markerAt + marker.length : boxAt + boxLength;
}

/** A line's own text, where marks count: without indentation, marker and box. */
export const lineWords = (raw: string): string => raw.slice(headEnd(raw));

/** Rewrites a line's own text and leaves what stands before it as it is. */
export const changeLineWords = (raw: string, rewrite: (words: string) => string): string =>
  raw.slice(0, headEnd(raw)) + rewrite(lineWords(raw));

/** Sets the box of a quest. Null when the line is another one now. */
export const setQuestBox = (text: string, quest: KnownLine, status: QuestStatus): string | null =>
  editLineIfSame(text, quest, (raw) => {
    const item = readListLine(raw);
    return item?.status ? withBox(raw, item, status) : null;
  });

/** A text's lines with their line ends: joined, they are the text again. */
export const linesWithEnds = (text: string): readonly string[] =>
  text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

/** Puts lines in the place of `count` others. All that stays keeps its own line ends. */
export function replaceLines(
  text: string,
  at: number,
  count: number,
  lines: readonly string[],
): string {
  const all = linesWithEnds(text);
  const lineBreak = lineBreakOf(text);
  const before = all.slice(0, at).join('');
  const gap = lines.length === 0 || before === '' || before.endsWith('\n') ? '' : lineBreak;
  const added = lines.map((line) => line + lineBreak).join('');
  return before + gap + added + all.slice(at + count).join('');
}

export const insertLinesAt = (text: string, at: number, lines: readonly string[]): string =>
  replaceLines(text, at, 0, lines);

/** Adds lines at the end of a text. */
export function appendLines(text: string, lines: readonly string[]): string {
  const lineBreak = lineBreakOf(text);
  const before = text.trimEnd();
  return [...(before === '' ? [] : [before]), ...lines, ''].join(lineBreak);
}

/** Adds lines at the end of the list that follows a heading; a missing heading is written, too. */
export function insertUnderHeading(text: string, heading: string, ...lines: string[]): string {
  const { all, readable } = readableLines(text);
  const found = readable.find(
    (other) => /^#{1,6}\s+(.*)$/.exec(other.text)?.[1]?.trim() === heading,
  );
  if (!found) {
    const before = text.trimEnd();
    return appendLines(text, [...(before === '' ? [] : ['']), `## ${heading}`, ...lines]);
  }
  let at = found.line + 1;
  // What is written below an item stays with it.
  while (readListLine(all[at] ?? '')?.quoted === false) at = questBlockEnd(all, at);
  return insertLinesAt(text, at, lines);
}
