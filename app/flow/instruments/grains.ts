import { memberAt, type RandomSource } from '../harmony/weighted-choice';
import { crackleDraws, grainRate, grainShape, type GrainShape } from '../song/grain-shapes';
import { fall, turning } from './note-curves';
import { peakOf, tau, type Samples } from './signal-kit';

/** Gives the samples in turn; `passed` is the share of the grain that has sounded. */
type GrainWave = (passed: number, frame: number) => number;

/** A short noise, always at `grainRate`. It takes all its draws from the source. */
export function makeGrain(draw: RandomSource): { readonly d: Samples; readonly kind: number } {
  const shape = grainShape(draw);
  const { kind, frames } = shape;
  const wave = memberAt(waves, kind)(shape, draw);
  const samples: Samples = new Float32Array(frames);
  for (let frame = 0; frame < frames; frame += 1) samples[frame] = wave(frame / frames, frame);
  return { d: finished(samples, kind), kind };
}

/** By kind, in the order of `grainKindNames`. */
const waves: readonly ((shape: GrainShape, draw: RandomSource) => GrainWave)[] = [
  function click({ base }, draw) {
    const angle = turning(grainRate);
    const hz = Math.min(2 * base, 6000);
    return (passed, frame) =>
      (frame < 3 ? 1 : 0) +
      (2 * draw() - 1) * fall(passed, 9) * 0.5 +
      Math.sin(angle(hz)) * fall(passed, 14) * 0.8;
  },
  function beep({ base, decay }) {
    const angle = turning(grainRate);
    return (passed) => Math.sin(angle(base)) * fall(passed, 2 * decay);
  },
  function chirp({ base, end, decay }) {
    const angle = turning(grainRate);
    return (passed) => {
      const now = angle(base * (end / base) ** passed);
      return Math.sin(now + Math.sin(2.01 * now) * 3 * passed) * fall(passed, 2 * decay);
    };
  },
  function noise({ smoothing, decay }, draw) {
    let soft = 0;
    return (passed) => {
      soft += smoothing * (2 * draw() - 1 - soft);
      return 2 * soft * fall(passed, 2 * decay);
    };
  },
  function buzz({ buzz: hz, decay }) {
    let phase = 0;
    return (passed) => {
      phase = (phase + hz / grainRate) % 1;
      return (phase < 0.22 ? 1 : -0.28) * fall(passed, 2 * decay);
    };
  },
  function brokenSine({ base, hold, levels, decay }) {
    const angle = turning(grainRate);
    let held = 0;
    return (passed, frame) => {
      const now = angle(base);
      if (frame % hold === 0) held = Math.round(Math.sin(now) * levels) / levels;
      return held * fall(passed, 2 * decay);
    };
  },
  function thump({ thump: sweep }) {
    const angle = turning(grainRate);
    return (passed) => Math.sin(angle(38 + sweep * fall(passed, 18))) * fall(passed, 5);
  },
  function stutter({ base, segment, stutters }) {
    return (_passed, frame) => {
      const [burst, within] = [Math.floor(frame / segment), frame % segment];
      if (burst >= stutters) return 0;
      const tone = Math.sin((tau * base * within) / grainRate);
      return tone * fall(within / segment, 3) * 0.82 ** burst;
    };
  },
  function bell({ base, ratio, index }) {
    const [angle, bending] = [turning(grainRate), turning(grainRate)];
    return (passed) => {
      const bend = Math.sin(bending(base * ratio)) * index * fall(passed, 4);
      return Math.sin(angle(base) + bend) * fall(passed, 5);
    };
  },
  function crackle(shape, draw) {
    const draws = crackleDraws(shape, draw);
    let impulse = 0;
    return (passed) => {
      const { value } = draws.next();
      if (!value) return 0;
      if (value.kick !== 0 && value.isOpen) impulse = value.kick;
      impulse *= 0.93;
      return (impulse + 0.22 * value.fizz) * (1 - passed);
    };
  },
  function ping({ base }) {
    const angle = turning(grainRate);
    const hz = Math.min(4 * base, 4000);
    return (passed) => Math.sin(angle(hz)) * fall(passed, 22);
  },
  function breath({ smoothing }, draw) {
    let [upper, lower] = [0, 0];
    return (passed) => {
      upper += 0.5 * smoothing * (2 * draw() - 1 - upper);
      lower += 0.1 * (upper - lower);
      return 3 * (upper - lower) * Math.sin(Math.PI * passed);
    };
  },
];

/** Levels a grain, fades its ends, and lifts a quiet one. */
function finished(samples: Samples, kind: number): Samples {
  const frames = samples.length;
  const gain = 0.9 / (peakOf(samples) || 0.9);
  const fade = Math.min(Math.floor(frames / 4), Math.floor(0.002 * grainRate));
  // A click begins at once.
  const rise = kind === 0 ? 0 : fade;
  const even = samples.map((value, frame) => {
    const start = frame < rise ? frame / rise : 1;
    return value * gain * start * Math.min(1, (frames - frame) / fade);
  });

  const heard = even.subarray(0, Math.floor(0.15 * grainRate));
  const loudness = Math.sqrt(heard.reduce((sum, value) => sum + value * value, 0) / heard.length);
  const lift = loudness === 0 ? 1 : Math.min(4, 0.24 / loudness);
  return lift > 1.05 ? even.map((value) => 0.95 * Math.tanh((value * lift) / 0.95)) : even;
}

/** The pitch that a grain begins with, from how often its wave changes sides; 0 for none. */
export function zeroCrossHz(samples: Samples, sampleRate: number): number {
  const start = samples.subarray(0, Math.floor(0.06 * sampleRate));
  if (start.length <= 1) return 0;
  let changes = 0;
  for (let frame = 1; frame < start.length; frame += 1) {
    if ((start[frame] ?? 0) < 0 !== (start[frame - 1] ?? 0) < 0) changes += 1;
  }
  return changes / 2 / (start.length / sampleRate);
}

/** Moves a grain by up to two octaves when its pitch would leave what ears like. */
export function foldGrainRate(hz: number, rate: number): number {
  if (hz === 0) return rate;
  let folded = rate;
  for (let octave = 0; octave < 2 && hz * folded > 10_000; octave += 1) folded /= 2;
  for (let octave = 0; octave < 2 && hz * folded < 60; octave += 1) folded *= 2;
  return folded;
}
