import { clamp } from '~/base/numbers';

import type { RandomSource } from '../harmony/weighted-choice';
import { tau, type Samples } from './signal-kit';

// The shapes from which recipes build a note: `time` counts the seconds since it began.

export const fall = (time: number, rate: number): number => Math.exp(-time * rate);

export const rise = (time: number, seconds: number): number => Math.min(1, time / seconds);

/** 1 until the last `seconds` of a note of this length, then down to 0. */
export const ending = (time: number, length: number, seconds: number): number =>
  Math.min(1, (length - time) / seconds);

/** The factor by which a vibrato moves the pitch. It begins at `from` and is whole after `over` seconds. */
export const vibrato =
  (hz: number, depth: number, from: number, over: number) =>
  (time: number): number =>
    1 + depth * clamp((time - from) / over, 0, 1) * Math.sin(tau * hz * time);

export const sine = (time: number, hz: number): number => Math.sin(tau * hz * time);

/** The angle of a sine whose pitch may change with every sample. */
export function turning(sampleRate: number): (hz: number) => number {
  let angle = 0;
  return (hz) => (angle += (tau * hz) / sampleRate);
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
  sampleRate: number,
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
  const omega = (tau * hz) / sampleRate;
  const turn = 2 * Math.cos(omega);
  const loss = Math.exp(-decay / sampleRate);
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
