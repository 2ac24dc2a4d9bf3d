import { lineHunks } from '~/base/line-hunks';
import { mergeText } from '~/base/line-merge';
import { placesOf } from '~/base/line-places';
import { blankMarks } from '~/grammar/line-marks';

import { newLines, newWords, wordsOf } from './new-lines';

/** The texts before and after what the user did. */
export interface Step<Text = string> {
  readonly before: Text;
  readonly after: Text;
  /** Whether he typed, and didn't bring lines that stood elsewhere. */
  readonly isTyped: boolean;
  /** What stood there before he wrote on alone: others may have gone on with that. */
  readonly shared: Text;
}

/** The text without a step, after which others went on; null where both wrote in one word. */
export function withoutStep(step: Step, now: string): string | null {
  const { before, after, isTyped, shared } = step;
  if (after === now) return before;
  const old = before.split('\n');
  const texts = { own: after.split('\n'), others: now.split('\n') };
  const { own, others } = isTyped ? withoutTyped(old, texts) : texts;
  const base = withReturned([old, shared.split('\n')], { own, others });
  const text = mergeText(base.join('\n'), before, others.join('\n'));
  // Of a word that both changed there would be two lines.
  const most = written(others) + Math.max(0, written(old) - written(base));
  return text !== null && written(text.split('\n')) <= most ? text : null;
}

type Lines = readonly string[];

interface Texts {
  readonly own: Lines;
  readonly others: Lines;
}

/** How many of the lines have words. */
const written = (lines: Lines): number => lines.filter((line) => wordsOf(line).length > 0).length;

/** Of lines that the user typed, and others changed, only the words of those are left. */
function withoutTyped(old: Lines, { own, others }: Texts): Texts {
  const places = placesOf(own, { lines: [...others], hunks: lineHunks(own, others) ?? [] });
  const typed = newLines(old, own).filter(({ at }) => places.has(at));
  const leftOf = (form: string, index: number): string =>
    typed.reduce((rest, { at, line }) => {
      const { start = 0, end = 0 } = places.get(at) ?? {};
      const words = new Set(wordsOf(line));
      const isTyped = (part: string) => wordsOf(part).some((word) => words.has(word));
      return index < start || index >= end
        ? rest
        : rest.replace(/\S+\s*/g, (part) => (isTyped(part) ? '' : part));
    }, form);
  // The day or tag that a quest got elsewhere goes with it.
  const isLeft = (form: string, index: number): boolean =>
    leftOf(form, index) === form || wordsOf(leftOf(blankMarks(form), index)).length > 0;
  return {
    own: own.filter((_line, index) => typed.every(({ at }) => at !== index)),
    others: others.flatMap((form, index) => (isLeft(form, index) ? leftOf(form, index) : [])),
  };
}

/**
 * What the user left, with the lines that he took out and that are back, since others wrote on them meanwhile: they
 * stand there now, and don't come once more. What he himself had written on them may never have reached the others.
 */
function withReturned([old, shared]: readonly [Lines, Lines], { own, others }: Texts): Lines {
  const words = newWords(own, others);
  const linesIn = (text: Lines) => newLines(own, text).map(({ line }) => line);
  const known = linesIn(shared);
  const gone = linesIn(old).flatMap((line) => {
    const forms = known.filter((form) => isWithin(wordsOf(form), wordsOf(line)));
    return [line, ...forms].find((form) => wordsOf(form).every((word) => words.has(word))) ?? [];
  });
  const base = [...own];
  for (const { start, lines } of (lineHunks(own, others) ?? []).toReversed()) {
    const back = gone.filter((line) => isWithin(wordsOf(line), lines.flatMap(wordsOf)));
    base.splice(start, 0, ...back);
  }
  return base;
}

/** Whether words stand in a text in their order, perhaps with others between them. */
function isWithin(words: Lines, text: Lines): boolean {
  let next = 0;
  for (const word of text) if (word === words[next]) next++;
  return next === words.length;
}
