import { weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { RhythmNote } from '../song/song-events';
import type { MeterName } from '../tables/song-meters';
import type { Weights } from '../tables/weights';

/** A bar as melodies see it: `beats` beats of `beat` sixteenths. */
export interface MeterGrid {
  readonly beat: number;
  readonly beats: number;
  readonly length: number;
  /** The next bar begins right after these sixteenths. Otherwise nothing can run ahead of it. */
  readonly isWhole: boolean;
}

export function meterGrid(meter: MeterName): MeterGrid {
  if (meter === '3/4') return { beat: 4, beats: 3, length: 12, isWhole: true };
  if (meter === '6/8') return { beat: 6, beats: 2, length: 12, isWhole: true };
  return { beat: 4, beats: 4, length: 16, isWhole: meter === '4/4' };
}

/** Rhythms of a beat, for `readRhythm`. */
const cellsOfFour: Readonly<Partial<Record<string, Weights>>> = {
  lyric: { 'o---': 3, 'o-o-': 3, 'o--o': 1.5, 'ooo-': 0.6 },
  bounce: { 'o-o-': 3, 'o--o': 2, 'ooo-': 1.2, 'o-oo': 1, 'o---': 1.2 },
  run: { 'o-o-': 2, oooo: 2, 'ooo-': 1.5, 'o--o': 1 },
  swing: { 'o-o-': 4, 'o---': 1.5 },
  kaiwai: { 'o-o-': 4, 'o---': 2.6 },
  bossa: { 'o-o-': 3, 'o---': 2.5 },
  city: { 'o--o': 2.5, 'oo-o': 2, 'o-o-': 2, 'ooo-': 1, 'o---': 1.4 },
};

const cellsOfSix: typeof cellsOfFour = {
  lyric: { 'o-----': 2, 'o---o-': 3, 'o-o-o-': 2 },
  swing: { 'o---o-': 3, 'o-o-o-': 2, 'o-----': 1 },
  bounce: { 'o---o-': 3, 'o-o-o-': 3, 'o--oo-': 1 },
  run: { 'o-o-o-': 3, 'ooo-o-': 1.5, 'o---o-': 1 },
};

const usualCells: Weights = { 'o---': 3, 'o-o-': 3, 'o--o': 1.5, 'ooo-': 0.6 };

interface BarFeel {
  readonly rhythms: Weights;
  /** Where the last note of a phrase may begin. */
  readonly end: number;
  /** Long notes begin on eighths. */
  readonly isEven: boolean;
}

/** Whole bars, for feels whose rhythm doesn't stop at the beat. */
const barFeels: Readonly<Partial<Record<string, BarFeel>>> = {
  swing: {
    end: 12,
    isEven: true,
    rhythms: {
      'o-o-o-o-o-o-o---': 2,
      'o-----o---------': 1,
      'o-o---o-o-o-----': 2,
      '..o-o-o---o-o---': 2,
      'o---o-o-o---o-o-': 1.5,
      'o-o-o---o-o-o-o-': 1.5,
      'o-o-----o-o-----': 1.5,
      'o-----o-o-o-o---': 1.5,
      '..o---o-o---o---': 1,
    },
  },
  city: {
    end: 10,
    isEven: false,
    rhythms: {
      'o--o--o-o---o---': 2.4,
      '..o-o--oo-o-----': 2.2,
      'o-oo--o-o-oo----': 2,
      '...oo-o-o--o----': 1.8,
      'o---o-o---o-o---': 1.4,
      '..oo-oo-o-------': 1.6,
      'oo-oo---oo-oo---': 1.4,
      '..o-o-o-o--o--o-': 1.2,
    },
  },
  bossa: {
    end: 12,
    isEven: true,
    rhythms: {
      'o-----o-o-----o-': 2.2,
      '..o---o---o-----': 2,
      'o---o-o-----o---': 2,
      '..o-o-o---o-o---': 1.8,
      'o-----o-----o---': 1.6,
      'o-o---o-o-o-----': 1.6,
      'o-o-o-o---------': 1.4,
      '....o-o---o-----': 1.2,
      'o---------o-o---': 1,
    },
  },
};

export const isEvenFeel = (feel: string): boolean => barFeels[feel]?.isEven ?? false;

/** Reads a rhythm: "o" begins a note, "-" holds it, "." is silent. */
export const readRhythm = (text: string): RhythmNote[] =>
  [...text.matchAll(/o-*/g)].map(({ index, 0: note }) => ({ start: index, len: note.length }));

/** Draws the rhythm of a bar. With `isEnd`, it comes to rest on a long note. */
export function barRhythm(
  { beat, beats, length }: MeterGrid,
  feel: string,
  random: RandomSource,
  isEnd: boolean,
): RhythmNote[] {
  const whole = beat === 4 && beats === 4 ? barFeels[feel] : undefined;
  if (whole) {
    const notes = readRhythm(weightedKey(whole.rhythms, random));
    return isEnd ? restingFrom(notes, random() < 0.6 ? 8 : whole.end, length) : notes;
  }
  const last = isEnd ? (beats >= 4 && random() < 0.6 ? beats - 2 : beats - 1) : beats;
  const cells = (beat === 6 ? cellsOfSix : cellsOfFour)[feel] ?? usualCells;
  let text = '';
  for (let at = 0; at < last; at += 1) text += weightedKey(cells, random);
  return readRhythm(isEnd ? `${text}o`.padEnd(length, '-') : text);
}

const restingFrom = (notes: readonly RhythmNote[], from: number, length: number): RhythmNote[] => [
  ...notes
    .filter(({ start }) => start < from)
    .map(({ start, len }) => ({ start, len: Math.min(len, from - start) })),
  { start: from, len: length - from },
];
