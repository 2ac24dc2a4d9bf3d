import type { Line } from '@codemirror/state';

import { boxLength, readListLine, type ListLine } from '~/grammar/list-lines';

/** Whether a line begins with a date such as "2025. 11. 4.", which Markdown takes for an item's number. */
export const beginsWithDate = (line: string): boolean => /^[\s>]*\d{4}\. ?\d{1,2}\./.test(line);

/**
 * Reads a line as the list item that the editor shows. There a date is no number, and a box wants a blank
 * behind it: "[x](address)" is a link.
 */
export function readItem(line: string): ListLine | null {
  const item = beginsWithDate(line) ? null : readListLine(line);
  if (!item || item.status === null) return item;
  const { boxAt, wordsAt } = item;
  const isJoined = wordsAt === boxAt + boxLength && wordsAt < line.length;
  return isJoined ? { ...item, status: null, wordsAt: boxAt } : item;
}

/** Where an item's words begin in its line, behind marker and box; 0 for a line that is no item. */
export const wordsStart = (line: string): number => readItem(line)?.wordsAt ?? 0;

/** Where a line's words or its fence begin, behind the signs of quotes and items. */
export const contentStart = (text: string): number => wordsStart(text) || text.search(/[^\s>]|$/);

/** What makes a heading, a box in a quote, a question or a fact of a line. */
const lineSign = /^(?:#{1,6}|\[![^\]]+\]|[?=])(?:[ \t]+|$)/;

/** Where a line's words begin, behind everything that says what kind of line it is. */
export function textStart({ from, text }: Pick<Line, 'from' | 'text'>): number {
  const start = contentStart(text);
  return from + start + (lineSign.exec(text.slice(start))?.[0].length ?? 0);
}
