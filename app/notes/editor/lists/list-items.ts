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

/** Where the words begin that a line has when it joins the one above: it is no item, heading or quote any more. */
export const joinedStart = (text: string): number =>
  /^[\s>]*#{1,6}[ \t]+/.exec(text)?.[0].length ?? contentStart(text);

/** What the next line of the same quote or item begins with, in the place of signs such as "> - ". */
export const continuedSigns = (signs: string): string => signs.replace(/[^\s>]/g, ' ');

/** What makes a heading, a box in a quote, a question or a fact of a line. */
const lineSign = /^(?:#{1,6}|\[![^\]]+\]|[?=])(?:[ \t]+|$)/;

/** Where a line's words begin, behind everything that says what kind of line it is. */
export function textStart({ from, text }: Pick<Line, 'from' | 'text'>): number {
  const start = contentStart(text);
  return from + start + (lineSign.exec(text.slice(start))?.[0].length ?? 0);
}

/** Finds the signs of as many quotes as a line stands in, at the start of any line. */
export function quoteSigns(line: string): RegExp {
  const quotes = (/^[\s>]*/.exec(line)?.[0] ?? '').split('>').length - 1;
  return new RegExp(`^(?:\\s*> ?){${quotes}}`);
}
