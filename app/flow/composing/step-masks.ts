import type { SongState } from '../song/song-records';
import { songMeters } from '../tables/song-meters';

/** Masks of steps: bit i is set when step i sounds. */
export const stepMask = (...steps: readonly number[]): number =>
  steps.reduce((mask, step) => mask | (1 << step), 0);

export const everyStep = (len: number): number => 2 ** len - 1;

/** The steps that sound, in order. */
export const stepsOf = (mask: number, len: number): number[] =>
  Array.from({ length: len }, (_, step) => step).filter((step) => mask & (1 << step));

/** Turns a pattern around: what sounded at step 0 sounds at step `by`. */
export const turnSteps = (mask: number, len: number, by: number): number =>
  stepMask(...stepsOf(mask, len).map((step) => (step + by) % len));

/** `hits` steps of `len`, as evenly spread as they can be. */
export const spreadSteps = (len: number, hits: number, rotation: number): number =>
  stepMask(
    ...Array.from({ length: len }, (_, step) => step)
      .filter((step) => (step * hits) % len < hits)
      .map((step) => (step + rotation) % len),
  );

/** Sixteenths of a bar. */
export const barSteps = ({ meter }: Pick<SongState, 'meter'>): number =>
  songMeters[meter].quarters * 4;
