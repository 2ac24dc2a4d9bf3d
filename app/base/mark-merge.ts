import { changedText, smallestChange } from './text-change';

/** What makes words bold and the like. */
const marks = /[*_~=`]/;

const split = (text: string): readonly [letters: string, marks: string] => {
  const isMark = (letter: string) => marks.test(letter);
  const all = text.split('');
  return [all.filter((letter) => !isMark(letter)).join(''), all.filter(isMark).join('')];
};

/**
 * What one side wrote in a line whose words the other only made bold or the like; null when that did more. Marks give way
 * to words, and where both changed some, to those of the one who wrote.
 */
export function joinMarks(line: string, marked: string, written: string): string | null {
  const [[letters, old], [now, own]] = [split(line), split(written)];
  if (split(marked)[0] !== letters) return null;
  const { from, to, insert } = smallestChange(letters, now);
  // Who goes on with a word is still within what closes behind it.
  const isWithin = from < to || /\s$/.test(letters.slice(0, from) || ' ');
  const start = placeOf(marked, from, isWithin);
  const end = Math.max(start, placeOf(marked, to, false));
  const isBetween = marks.test(marked.slice(start, end));
  return own !== old || isBetween ? written : changedText(marked, { from: start, to: end, insert });
}

/** Where a place among the letters of a text is in it, before the marks that stand there or behind them. */
function placeOf(text: string, letters: number, isBehind: boolean): number {
  let [at, left] = [0, letters];
  while (at < text.length && (left > 0 || (isBehind && marks.test(text.charAt(at))))) {
    if (!marks.test(text.charAt(at++))) left--;
  }
  return at;
}
