import { changedText, smallestChange } from './text-change';

/** What makes words bold, a link and the like. */
const marks = /(?:\]\([^)\n]*\)|<!--[^\S\n]?|[^\S\n]?-->|[*_~=`[\]])+/g;

const lettersOf = (text: string): string => text.replace(marks, '');

/** Whether one side changed nothing in a line but such marks. */
export const isOnlyMarked = (line: string, form: string): boolean =>
  lettersOf(line) === lettersOf(form);

/**
 * What one side wrote in a line, with the marks that the other changed there. Null where that changed words, too, or where
 * both changed marks.
 */
export function joinMarks(line: string, marked: string, written: string): string | null {
  const marksOf = (text: string) => text.match(marks)?.join(' ');
  if (!isOnlyMarked(line, marked) || marksOf(line) !== marksOf(written)) return null;
  const { from, to, insert } = smallestChange(lettersOf(line), lettersOf(written));
  // Who goes on with a word is within the marks around it, and a new word beside it is not.
  const isBeforeWord = /(?:^|\s)$/.test(lettersOf(line).slice(0, from));
  const isBehind = isBeforeWord ? !/\s$/.test(insert) : /^\s/.test(insert);
  const start = placeOf(marked, from, from < to || isBehind);
  const end = Math.max(start, placeOf(marked, to, false));
  if (lettersOf(marked.slice(start, end)).length < end - start) return null;
  const isOpen = (marked.slice(0, start).match(marks) ?? []).length % 2 === 1;
  // They don't reach from one line to the next.
  if (isOpen && insert.includes('\n')) return written;
  return changedText(marked, { from: start, to: end, insert });
}

/** Where a place among the letters of a text is in it, before the marks that stand there or behind them. */
function placeOf(text: string, letters: number, isBehind: boolean): number {
  let [at, left] = [0, letters];
  for (const { 0: mark, index } of text.matchAll(marks)) {
    const before = index - at;
    if (left < before || (left === before && !isBehind)) break;
    [at, left] = [index + mark.length, left - before];
  }
  return at + left;
}
