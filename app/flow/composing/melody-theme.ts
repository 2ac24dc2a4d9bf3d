import { memberAt, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { RhythmNote } from '../song/song-events';
import type { ThemeRecord } from '../song/song-theme';
import { barRhythm, type MeterGrid } from './melody-grid';

/** A note of a motif: its place in the bar, and its distance from the first note in steps of the scale. */
export interface MotifNote extends RhythmNote {
  readonly step: number;
}

export type Motif = readonly MotifNote[];

export const contourShapes = {
  arch: 3,
  valley: 1.6,
  rise: 1.4,
  fall: 1.4,
  wave: 1,
  gap: 1.6,
  turn: 1.1,
} as const;

export type ContourShape = keyof typeof contourShapes;

/** A theme cut to a bar; undefined when less than two notes are left. */
export function motifOf({ rh, iv }: ThemeRecord, length: number): Motif | undefined {
  const notes = rh.map(({ s: start, len }, place) => ({
    start,
    len: Math.min(len, length - start),
    step: iv[place] ?? 0,
  }));
  const inside = notes.filter(({ start }) => start < length);
  return inside.length < 2 ? undefined : inside;
}

/** The idea of a melody, one bar long. */
export function makeTheme(
  grid: MeterGrid,
  feel: string,
  random: RandomSource,
): { readonly motif: Motif; readonly shape: ContourShape } {
  let notes: readonly RhythmNote[] = [];
  for (let tries = 0; tries < 6 && notes.length < 3; tries += 1) {
    const isEnd = random() < 0.5;
    notes = barRhythm(grid, feel, random, isEnd);
  }
  notes = notes.slice(0, 7);
  const mayWait = feel !== 'swing' && notes.length >= 4 && memberAt(notes, 0).len <= grid.beat;
  if (mayWait && random() < 0.22) notes = notes.slice(1);
  const shape = weightedKey(contourShapes, random);
  return { motif: withContour(notes, shape, random), shape };
}

export const withContour = (
  notes: readonly RhythmNote[],
  shape: ContourShape,
  random: RandomSource,
): Motif => {
  const steps = contourSteps(notes.length, shape, random);
  return notes.map(({ start, len }, place) => ({ start, len, step: memberAt(steps, place) }));
};

/** Distances from the first note. After a leap, the line turns back by a step. */
function contourSteps(count: number, shape: ContourShape, random: RandomSource): number[] {
  const steps = [0];
  let leap = 0;
  for (let at = 1; at < count; at += 1) {
    let move: number;
    if (shape === 'gap' && at === 1) {
      move = random() < 0.5 ? 3 : 4;
    } else if (leap !== 0) {
      move = -Math.sign(leap);
      leap = 0;
    } else {
      move = drawMove(shape, directionAt(shape, at, count), random);
      if (Math.abs(move) >= 2) leap = move;
    }
    steps.push(memberAt(steps, at - 1) + move);
  }
  return steps;
}

function directionAt(shape: ContourShape, at: number, count: number): 1 | -1 {
  const isEarly = at / (count - 1) < 0.55;
  switch (shape) {
    case 'arch':
      return isEarly ? 1 : -1;
    case 'valley':
      return isEarly ? -1 : 1;
    case 'rise':
      return 1;
    case 'turn':
      return at % 4 === 1 || at % 4 === 0 ? 1 : -1;
    case 'wave':
      return at % 2 === 1 ? 1 : -1;
    case 'fall':
    case 'gap':
      return -1;
  }
}

function drawMove(shape: ContourShape, direction: 1 | -1, random: RandomSource): number {
  const draw = random();
  if (shape === 'gap' || shape === 'turn') return draw < 0.12 ? 0 : direction;
  if (draw < 0.14) return 0;
  if (draw < 0.3) return 2 * direction;
  return draw < 0.38 ? 3 * direction : direction;
}
