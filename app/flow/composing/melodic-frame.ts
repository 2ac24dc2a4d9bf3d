import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, type RandomSource } from '../harmony/weighted-choice';

/**
 * The scale around a voice's middle. Melodies are written in rungs of the scale: the next rung is the
 * next note, and `size` rungs are an octave.
 */
export interface MelodicFrame {
  readonly size: number;
  readonly middle: number;
  readonly low: number;
  readonly high: number;
  readonly noteAt: (rung: number) => number;
  readonly isTone: (chord: ChordRecord, rung: number) => boolean;
  /** The chord's nearest note at most three rungs away, first in the direction; `rung` when there is none. */
  readonly nearTone: (chord: ChordRecord, rung: number, direction?: number) => number;
  /** How far rungs must be moved, an octave at most, to lie within the range. */
  readonly shiftInto: (rungs: readonly number[]) => number;
}

/** `pitches` are the scale's steps above `root`; `center` is the MIDI note in the middle. */
export function melodicFrame(
  pitches: readonly number[],
  root: number,
  center: number,
  range = 6,
): MelodicFrame {
  const size = pitches.length;
  const base = center - 3 - modulo(center - 3 - root, 12);
  const noteAt = (rung: number) =>
    base + 12 * Math.floor(rung / size) + memberAt(pitches, modulo(rung, size));
  const rungs = Array.from({ length: 6 * size + 1 }, (_, at) => at - 2 * size);
  const distance = (rung: number) => Math.abs(noteAt(rung) - center);
  const middle = rungs.reduce((best, rung) => (distance(rung) < distance(best) ? rung : best));
  const low = middle - range;
  const high = middle + range;
  const isTone = (chord: ChordRecord, rung: number) =>
    chord.pitches.includes(modulo(noteAt(rung), 12));
  return {
    size,
    middle,
    low,
    high,
    noteAt,
    isTone,
    nearTone(chord, rung, direction = 0) {
      const first = direction < 0 ? -1 : 1;
      const near = [0, 1, 2, 3].flatMap((far) => [rung + far * first, rung - far * first]);
      return near.find((at) => at >= low - 1 && at <= high + 1 && isTone(chord, at)) ?? rung;
    },
    shiftInto(list) {
      const over = Math.max(...list) - high;
      if (over > 0) return -Math.min(size, over);
      return Math.min(size, Math.max(0, low - Math.min(...list)));
    },
  };
}

/** A step up or down, by chance. */
export const eitherWay = (random: RandomSource): 1 | -1 => (random() < 0.5 ? 1 : -1);
