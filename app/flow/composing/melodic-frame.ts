import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, type RandomSource } from '../harmony/weighted-choice';

/**
 * The scale around a voice's middle. Melodies are written in places of the scale (`k`): the next place is the
 * next note, and `size` places are an octave.
 */
export interface MelodicFrame {
  readonly size: number;
  readonly middle: number;
  readonly low: number;
  readonly high: number;
  readonly noteAt: (k: number) => number;
  readonly isTone: (chord: ChordRecord, k: number) => boolean;
  /** The chord's nearest note at most three places away, first in the direction; `k` when there is none. */
  readonly nearTone: (chord: ChordRecord, k: number, direction?: number) => number;
  /** How far places must be moved, an octave at most, to lie within the range. */
  readonly shiftInto: (places: readonly number[]) => number;
}

/** `pcs` are the scale's steps above `root`; `center` is the MIDI note in the middle. */
export function melodicFrame(
  pcs: readonly number[],
  root: number,
  center: number,
  range = 6,
): MelodicFrame {
  const size = pcs.length;
  const base = center - 3 - modulo(center - 3 - root, 12);
  const noteAt = (k: number) => base + 12 * Math.floor(k / size) + memberAt(pcs, modulo(k, size));
  const places = Array.from({ length: 6 * size + 1 }, (_, at) => at - 2 * size);
  const distance = (k: number) => Math.abs(noteAt(k) - center);
  const middle = places.reduce((best, k) => (distance(k) < distance(best) ? k : best));
  const low = middle - range;
  const high = middle + range;
  const isTone = (chord: ChordRecord, k: number) => chord.pcs.includes(modulo(noteAt(k), 12));
  return {
    size,
    middle,
    low,
    high,
    noteAt,
    isTone,
    nearTone(chord, k, direction = 0) {
      const first = direction < 0 ? -1 : 1;
      const near = [0, 1, 2, 3].flatMap((far) => [k + far * first, k - far * first]);
      return near.find((at) => at >= low - 1 && at <= high + 1 && isTone(chord, at)) ?? k;
    },
    shiftInto(list) {
      const over = Math.max(...list) - high;
      if (over > 0) return -Math.min(size, over);
      return Math.min(size, Math.max(0, low - Math.min(...list)));
    },
  };
}

/** A step up or down, by chance. */
export const eitherWay = (rnd: RandomSource): 1 | -1 => (rnd() < 0.5 ? 1 : -1);
