import { clamp } from '~/base/numbers';
import { mulberry32 } from '~/base/seeded-draws';

import { noteHz, peakOf, silence, tau, type Samples } from './signal-kit';

const partials = 18;

/** A felt hammer on one or two strings. */
export function hammeredPiano(midi: number, sampleRate: number): Samples {
  const hz = noteHz(midi);
  const samples = silence(clamp(4.2 - (midi - 40) * 0.05, 1.1, 4.2), sampleRate);
  const stiffness = 0.00008 * 2 ** ((midi - 48) / 12);
  const longest = 2.4 * 2 ** (-(midi - 60) / 20);
  const highest = Math.min(0.45 * sampleRate, 10_000);
  const draw = mulberry32(midi * 7919 + 13);

  for (let k = 1; k <= partials; k += 1) {
    const partial = k * hz * Math.sqrt(1 + stiffness * k * k);
    if (partial > highest) break;
    // The hammer strikes at an eighth of the string, where the 8th and the 16th partial stand still.
    const comb = Math.abs(Math.sin((Math.PI * k) / 8)) / Math.sin(Math.PI / 8);
    const low = k > 1 ? 1 + (Math.max(0, 60 - midi) / 60) * 0.4 : 1;
    const level = k ** -1.15 * comb * low;
    const fall = longest / (1 + 0.35 * (k - 1));
    const strings = k <= 5 ? [0.9994, 1.0006] : [1];
    for (const detune of strings) {
      const phase = draw() * 6.2832;
      ring(samples, sampleRate, partial * detune, phase, level / strings.length, fall);
    }
  }
  knock(samples, sampleRate, hz, draw);
  return levelled(samples, sampleRate);
}

/** Adds a sine that falls fast at first and then slowly. */
function ring(
  samples: Samples,
  sampleRate: number,
  hz: number,
  phase: number,
  level: number,
  seconds: number,
): void {
  const omega = (tau * hz) / sampleRate;
  const turn = 2 * Math.cos(omega);
  let before = Math.sin(phase - omega);
  let earlier = Math.sin(phase - 2 * omega);
  let fast = 0.65 * level;
  let slow = 0.35 * level;
  const fastFall = Math.exp(-1 / (0.18 * seconds * sampleRate));
  const slowFall = Math.exp(-1 / (seconds * sampleRate));
  for (let frame = 0; frame < samples.length; frame += 1) {
    const now = turn * before - earlier;
    earlier = before;
    before = now;
    samples[frame] = (samples[frame] ?? 0) + now * (fast + slow);
    fast *= fastFall;
    slow *= slowFall;
  }
}

/** The hammer's own noise. */
function knock(samples: Samples, sampleRate: number, hz: number, draw: () => number): void {
  const frames = Math.floor(0.012 * sampleRate);
  const smoothing = clamp((hz / sampleRate) * 10, 0.05, 0.6);
  let noise = 0;
  for (let frame = 0; frame < frames; frame += 1) {
    noise += smoothing * (2 * draw() - 1 - noise);
    samples[frame] = (samples[frame] ?? 0) + 0.3 * noise * (1 - frame / frames);
  }
}

function levelled(samples: Samples, sampleRate: number): Samples {
  const gain = 0.9 / (peakOf(samples) || 0.9);
  const attack = Math.floor(0.002 * sampleRate);
  const release = Math.floor(0.06 * sampleRate);
  return samples.map((value, frame) => {
    const left = samples.length - frame;
    return value * gain * Math.min(1, frame / attack, left / release);
  });
}
