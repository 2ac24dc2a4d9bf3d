import type { LineHunk } from './line-hunks';
import { smallestChange } from './text-change';

/** One side's lines, and what it changed in those of the base. */
export interface Version {
  readonly lines: string[];
  readonly hunks: readonly LineHunk[];
}

/** The lines from `start` to `end`. */
export type Place = Pick<LineHunk, 'start' | 'end'>;

export const isApart = (one: Place, other: Place): boolean =>
  one.end <= other.start || one.start >= other.end;

const mostPairs = 10_000;

/**
 * Where the lines that one side wrote on stand in its text, by their places in the base. They may have moved, or have
 * been cut in several, or joined into one. Of lines that look alike, each goes with the one that it is most like.
 */
export function placesOf(old: readonly string[], { hunks }: Version): ReadonlyMap<number, Place> {
  const gone = hunks.flatMap(({ start, end }) =>
    old.slice(start, end).map((text, index) => readLine(text, start + index)),
  );
  let shift = 0;
  const added = hunks.flatMap(({ start, end, lines }) => {
    const from = start + shift;
    shift += lines.length - (end - start);
    return lines.map((text, index) => readLine(text, from + index));
  });
  if (gone.length * added.length > mostPairs) return new Map();
  const scores = gone.flatMap((line) => {
    const place = placeAnew(line.at, hunks)?.start;
    return added.map((form, best) => {
      // Words may have gone from one line to the next: the line stays where it was.
      const score = likeness(line, form) * (form.at === place ? 2 : 1);
      return { line, best, score };
    });
  });
  const [paired, taken] = [new Set<Line>(), new Set<number>()];
  // The most alike first.
  const pairs = scores
    .filter(({ score }) => score > 0)
    .toSorted((one, other) => other.score - one.score)
    .filter(({ line, best }) => {
      if (paired.has(line) || taken.has(best)) return false;
      paired.add(line);
      taken.add(best);
      return true;
    });
  // Of a line that was cut in many, none has most of it, but all of it is there.
  const cut = gone.flatMap((line) => {
    if (paired.has(line) || line.words.size < 2) return [];
    const best = bestOf(added.map((form, at) => (taken.has(at) ? 0 : lettersKept(line, form))));
    const [from, to] = partsOf(line, added, best, taken);
    const words = new Set(added.slice(from, to).flatMap((form) => [...form.words]));
    return best >= 0 && [...line.words].every((word) => words.has(word)) ? [{ line, best }] : [];
  });
  const places = new Map<number, Place>();
  for (const { line, best } of [...pairs, ...cut]) {
    const [from, to] = partsOf(line, added, best, taken);
    const start = added[from]?.at ?? 0;
    // Lines that are cut elsewhere than before have one place: the end of one stands in a line with the next.
    let place: Place = { start, end: start + to - from };
    const others = [...places].filter(([, other]) => !isApart(place, other));
    for (const [, other] of others) {
      place = { start: Math.min(place.start, other.start), end: Math.max(place.end, other.end) };
    }
    for (const at of [line.at, ...others.map(([at]) => at)]) places.set(at, place);
  }
  for (const { line, best } of pairs) {
    const [place, form] = [places.get(line.at), added[best]];
    if (!place || !form) continue;
    for (const at of joinedWith(line, form, gone, places)) places.set(at, place);
  }
  for (const { at, letters, text } of gone) {
    const isEmpty = letters === '' && !isRow(text);
    const place = isEmpty || places.has(at) ? null : placeAnew(at, hunks);
    const isFree = place && [...places.values()].every((other) => isApart(place, other));
    if (isFree) places.set(at, place);
  }
  return places;
}

/** Where a line stands that was written anew, as far as its place tells. */
function placeAnew(at: number, hunks: readonly LineHunk[]): Place | null {
  let shift = 0;
  for (const { start, end, lines } of hunks) {
    if (at < end) {
      return end - start === lines.length ? { start: at + shift, end: at + shift + 1 } : null;
    }
    shift += lines.length - (end - start);
  }
  return null;
}

/** Whether a line is still the same, if only by a word, and not another one in its place. */
export function isSameLine(line: string, form: string): boolean {
  const [before, after] = [readLine(line, 0), readLine(form, 0)];
  const isSameRow = isRow(line) && isRow(form);
  return isSameRow || lettersKept(before, after) > 0 || likeness(before, after) > 0;
}

/** Whether a line is a table's row: that is the same one whatever its cells say. */
const isRow = (line: string): boolean => /^[\s>]*\|/.test(line);

/** The lines above and below that were joined with one: they stand beside it in what it has become. */
function joinedWith(
  { at, words }: Line,
  form: Line,
  gone: readonly Line[],
  places: ReadonlyMap<number, Place>,
): readonly number[] {
  return [1, -1].flatMap((step) => {
    const joined: number[] = [];
    // A blank line only goes with one behind it.
    let count = 0;
    let rest = withoutWords(form, words, step);
    for (let next = at + step; !places.has(next); next += step) {
      const line = gone.find((other) => other.at === next);
      if (!line || !holds(rest, line)) break;
      rest = withoutWords(rest, line.words, step);
      joined.push(next);
      if (line.text.trim() !== '') count = joined.length;
    }
    return joined.slice(0, count);
  });
}

/** Whether most words of a line stand in another text, or all its letters: the first may stick to the word before. */
const holds = (text: Line, line: Line): boolean =>
  line.letters === ''
    ? text.text.includes(line.text.trim())
    : text.letters.includes(line.letters) || lettersKept(line, text) * 2 > line.letters.length;

/** What is left of a line without words that begin or, where `step` is negative, end it. */
function withoutWords(line: Line, words: ReadonlySet<string>, step: number): Line {
  let { text } = line;
  for (const word of words) {
    const at = step > 0 ? text.indexOf(word) : text.lastIndexOf(word);
    if (at >= 0) text = `${text.slice(0, at)} ${text.slice(at + word.length)}`;
  }
  return readLine(text, line.at);
}

/**
 * Where the lines stand in one side's text that it kept, by their places in the base. They may have another blank at the
 * end: who has typed one goes on behind it, and without it their next word would stick to the last one.
 */
export function keptPlaces(old: readonly string[], { hunks }: Version): ReadonlyMap<number, Place> {
  const places = new Map<number, Place>();
  let [at, start] = [0, 0];
  for (const hunk of [...hunks, { start: old.length, end: old.length, lines: [] }]) {
    while (at < hunk.start) places.set(at++, { start, end: ++start });
    at = hunk.end;
    start += hunk.lines.length;
  }
  return places;
}

/** From where to where the lines go that one was cut into, around the one that is most like it. */
function partsOf(
  line: Line,
  added: readonly Line[],
  best: number,
  taken: ReadonlySet<number>,
): readonly [from: number, to: number] {
  const from = best - linesBefore(line, added, best, taken);
  return [from, best + lengthOf(line, added, best, taken)];
}

/** How many lines one has become: where it was cut, its end stands at the end of the last of them. */
function lengthOf(
  { words, letters }: Line,
  added: readonly Line[],
  first: number,
  taken: ReadonlySet<number>,
): number {
  const begun = added[first]?.letters ?? '';
  const word = [...words].at(-1) ?? '';
  // Behind a word that was cut itself, only what stood there tells.
  const rest = letters.slice(smallestChange(letters, begun).from);
  const end = rest.length > 1 && rest.length < word.length ? rest : word;
  // Short words stand within others, too.
  if (added[first]?.words.has(end) || begun.endsWith(end)) return 1;
  for (let next = first + 1; next < added.length && !taken.has(next); next++) {
    if (added[next]?.at !== (added[next - 1]?.at ?? 0) + 1) break;
    const { words: others, letters: part = '' } = added[next] ?? {};
    if (others?.has(end) || part.endsWith(end)) return next - first + 1;
  }
  return 1;
}

/** How many lines further up one begins that was cut in several: the one most like it needn't be the first of them. */
function linesBefore(
  { words, letters }: Line,
  added: readonly Line[],
  found: number,
  taken: ReadonlySet<number>,
): number {
  const form = added[found]?.letters ?? '';
  const [word = ''] = words;
  const rest = letters.slice(0, smallestChange(letters, form).to);
  const begin = rest.length > 1 && rest.length < word.length ? rest : word;
  if (added[found]?.words.has(begin) || form.startsWith(begin)) return 0;
  for (let next = found - 1; next >= 0 && !taken.has(next); next--) {
    if (added[next]?.at !== (added[next + 1]?.at ?? 0) - 1) break;
    const { words: others, letters: part = '' } = added[next] ?? {};
    if (others?.has(begin) || part.startsWith(begin)) return found - next;
  }
  return 0;
}

/** The index of the first of the highest scores; -1 when there is none. */
function bestOf(scores: readonly number[]): number {
  const best = Math.max(0, ...scores);
  return best === 0 ? -1 : scores.indexOf(best);
}

/** What stands before the words of a line: how far in it is, what kind of line that makes it, and whether it is done. */
export type Head = readonly [indent: string, mark: string, box: string];

const head = /^([^\S\n]*(?:>[^\S\n]*)*)((?:[-*+]|\d+\0?[.)]|#{1,6})[^\S\n]+)?(\[.\][^\S\n]+)?/;

export function headOf(line: string): Head {
  const [, indent = '', mark = '', box = ''] = head.exec(line) ?? [];
  return [indent, mark, box];
}

/** A line by its words, without the marks between and around them: those are the same in all quests. */
interface Line {
  readonly at: number;
  readonly words: ReadonlySet<string>;
  readonly letters: string;
  readonly text: string;
}

/** The words of a line, without what stands before them, such as the number of an item. */
export const wordsOf = (line: string): readonly string[] =>
  line.replace(head, '').match(/[\p{L}\p{N}]+/gu) ?? [];

function readLine(text: string, at: number): Line {
  const words = wordsOf(text);
  return { at, words: new Set(words), letters: words.join(''), text };
}

const lettersKept = ({ words }: Line, form: Line): number =>
  [...words].filter((word) => form.words.has(word)).join('').length;

/** How much of a line is in the form that it may have now; nothing when that is rather another line. */
function likeness(line: Line, form: Line): number {
  const { letters } = line;
  const left = lettersKept(line, form);
  // Somebody may have written on in the middle of a word.
  const { from, to } = smallestChange(letters, form.letters);
  const ends = letters.length - (to - from);
  const isPart = left > 0 && left === form.letters.length;
  return isPart || Math.max(left, ends) * 2 >= letters.length ? left + ends : 0;
}
