import { clamp } from '../harmony/pitch-sets';
import type { RandomSource } from '../harmony/weighted-choice';
import { tau, type Samples } from './signal-kit';

// The shapes from which recipes build a note: `t` counts the seconds since it began.

export const fall = (t: number, rate: number): number => Math.exp(-t * rate);

export const rise = (t: number, seconds: number): number => Math.min(1, t / seconds);

/** 1 until the last `seconds` of a note of this length, then down to 0. */
export const ending = (t: number, length: number, seconds: number): number =>
  Math.min(1, (length - t) / seconds);

/** The factor by which a vibrato moves the pitch. It begins at `from` and is whole after `over` seconds. */
export const vibrato =
  (hz: number, depth: number, from: number, over: number) =>
  (t: number): number =>
    1 + depth * clamp((t - from) / over, 0, 1) * Math.sin(tau * hz * t);

export const sine = (t: number, hz: number): number => Math.sin(tau * hz * t);

/** The angle of a sine whose pitch may change with every sample. */
export function turning(sr: number): (hz: number) => number {
  let angle = 0;
  return (hz) => (angle += (tau * hz) / sr);
}

/** A phase from 0 to 1 that moves on by `step` after each sample. */
export function cycle(start = 0): (step: number) => number {
  let next = start;
  return (step) => {
    const phase = next;
    next = (next + step) % 1;
    return phase;
  };
}

/** What is left of noise between two smoothing stages, which shares its first one with `second`. */
export function breathBand(noise: RandomSource, first: number, second: number): () => number {
  let [upper, lower] = [0, 0];
  return () => {
    upper += first * (noise() - upper);
    lower += second * (upper - lower);
    return upper - lower;
  };
}

/** Adds a sine that dies away by itself. */
export function addPartial(
  samples: Samples,
  sr: number,
  {
    hz,
    level,
    decay,
    phase,
  }: {
    readonly hz: number;
    readonly level: number;
    readonly decay: number;
    readonly phase: number;
  },
): void {
  const omega = (tau * hz) / sr;
  const turn = 2 * Math.cos(omega);
  const loss = Math.exp(-decay / sr);
  let now = Math.sin(phase);
  let before = Math.sin(phase - omega);
  let amount = level;
  for (let frame = 0; frame < samples.length && amount > 0.00001; frame += 1) {
    samples[frame] = (samples[frame] ?? 0) + now * amount;
    const next = turn * now - before;
    before = now;
    now = next;
    amount *= loss;
  }
}
