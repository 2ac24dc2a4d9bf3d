import { fieldsOf } from '~/base/fields';

/** A note's place in the bar and its length, in sixteenths, as songs keep them. */
interface ThemeNote {
  readonly s: number;
  readonly len: number;
}

/** The idea of a melody: the rhythm of a bar, and each note's distance from the first in steps of the scale. */
export interface ThemeRecord {
  readonly rh: readonly ThemeNote[];
  readonly iv: readonly number[];
}

/** The theme that a value from outside holds; null when it holds none that can be played. */
export function readTheme(value: unknown): ThemeRecord | null {
  const { rh, iv } = fieldsOf(value);
  if (!Array.isArray(rh) || !Array.isArray(iv) || rh.length !== iv.length) return null;
  if (rh.length < 2 || rh.length > 16 || !iv.every(isWhole)) return null;
  const notes: ThemeNote[] = [];
  for (const note of rh) {
    const { s, len } = fieldsOf(note);
    if (isWhole(s) && isWhole(len) && len > 0) notes.push({ s, len });
  }
  return notes.length === rh.length ? { rh: notes, iv: [...iv] } : null;
}

const isWhole = (value: unknown): value is number => Number.isInteger(value);

/** Screens draw it: many faces lack it. */
export const halfNote = '\u{1D157}\u{1D165}';

/** The theme as a row of notes, with arrows that show where it goes. */
export function themeText(theme: ThemeRecord | null): string {
  if (!theme) return '';
  const { rh, iv } = theme;
  const notes = rh.map(({ len }, place) => {
    const sign = len <= 2 ? '♪' : len <= 4 ? '♩' : halfNote;
    const move = Math.sign((iv[place] ?? 0) - (iv[place - 1] ?? 0));
    return place === 0 ? sign : sign + (move > 0 ? '↗' : move < 0 ? '↘' : '→');
  });
  return notes.join(' ');
}
