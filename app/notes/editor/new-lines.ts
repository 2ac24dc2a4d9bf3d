import { lineHunks } from '~/base/line-hunks';
import { isSameLine, wordsOf as bareWordsOf } from '~/base/line-places';

type Lines = readonly string[];

/** The words of a line, without the marks before, around and in them. */
export const wordsOf = (line: string): Lines => bareWordsOf(line.replace(/[*_~=`]+/g, ''));

/** The words that stand in a text more often than in another one. */
export function newWords(old: Lines, lines: Lines): ReadonlySet<string> {
  const count = (counts: Map<string, number>, text: string, more: number) =>
    counts.set(text, (counts.get(text) ?? 0) + more);
  // Most lines of long texts are the same.
  const changed = new Map<string, number>();
  for (const line of lines) count(changed, line, 1);
  for (const line of old) count(changed, line, -1);
  const counts = new Map<string, number>();
  for (const [line, more] of changed) {
    if (more !== 0) for (const word of wordsOf(line)) count(counts, word, more);
  }
  return new Set([...counts].filter(([, more]) => more > 0).map(([word]) => word));
}

interface NewLine {
  readonly line: string;
  /** Its place in its text. */
  readonly at: number;
  /** The place in the other text before which it would stand. */
  readonly before: number;
}

/** The lines that one text has beside those of another: they are no changed ones, and have no word of others. */
export function newLines(old: Lines, lines: Lines): readonly NewLine[] {
  const words = newWords(old, lines);
  const hunks = lineHunks(old, lines) ?? [];
  const textOf = (line: string) => wordsOf(line).join(' ');
  const there = new Set(hunks.flatMap((hunk) => hunk.lines.map(textOf)));
  let shift = 0;
  return hunks.flatMap(({ start, end, lines: added }) => {
    const from = start + shift;
    shift += added.length - (end - start);
    const changed = old.slice(start, end).filter((line) => !there.has(textOf(line)));
    return added
      .map((line, index) => ({ line, at: from + index, before: end }))
      .filter(({ line }) => {
        const own = wordsOf(line);
        const isNew = own.filter((word) => words.has(word)).length * 2 >= own.length;
        return own.length > 0 && isNew && !changed.some((other) => isSameLine(other, line));
      });
  });
}
