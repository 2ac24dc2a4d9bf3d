import { clamp } from '~/base/numbers';
import { mulberry32 } from '~/base/seeded-draws';

import type { RandomSource } from '../harmony/weighted-choice';
import { cycle, ending, fall, rise, vibrato } from './note-curves';
import {
  biquadOnce,
  blepSaw,
  blepSquare,
  lcgNoise,
  normalizeLong,
  normalizeShort,
  noteHz,
  peakEq,
  render,
  tau,
  twoPoles,
  type Samples,
} from './signal-kit';

/** Detuning in semitones, and level. */
type StackVoice = readonly [detune: number, level: number];

interface SawStack {
  readonly voices: readonly StackVoice[];
  /** Where the phase of each voice begins. */
  readonly start: (detune: number) => number;
  /** How many semitones the pitch is off, while it settles. */
  readonly scoop?: (time: number) => number;
  readonly wave?: (phase: number, step: number, detune: number) => number;
}

/** The sum of detuned saws, sample by sample. */
function sawStack(
  hz: number,
  sampleRate: number,
  { voices, start, scoop = () => 0, wave = blepSaw }: SawStack,
): (time: number) => number {
  const saws = voices.map(([detune, level]) => ({
    detune,
    level,
    step: (hz * 2 ** (detune / 12)) / sampleRate,
    phase: cycle(start(detune)),
  }));
  return (time) => {
    const bend = 2 ** (scoop(time) / 12);
    let sum = 0;
    for (const { detune, level, step, phase } of saws) {
      sum += level * wave(phase(step * bend), step * bend, detune);
    }
    return sum;
  };
}

/** From 0 to 1. */
const unit = (draw: RandomSource) => () => (draw() + 1) / 2;

const plainSaw = (phase: number): number => 2 * phase - 1;

export const sawVoices = {
  pad(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sampleRate, {
      voices: [-0.12, -0.05, 0, 0.06, 0.13].map((detune) => [detune, 0.2]),
      start: mulberry32(midi),
    });
    const smooth = twoPoles(sampleRate);
    const pad = render(3.6, sampleRate, (time) => {
      const cutoff = 2.2 * hz + 900 * rise(time, 1.4) * fall(time, 0.5);
      return smooth(stack(time), cutoff) * rise(time, 1.1) ** 2 * ending(time, 3.6, 1.2);
    });
    return normalizeLong(pad, sampleRate);
  },

  /** Eight saws, one of them an octave below. */
  saw(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const draw = lcgNoise(midi * 7919);
    const stack = sawStack(hz, sampleRate, {
      voices: [
        [-0.28, 0.13],
        [-0.17, 0.14],
        [-0.08, 0.15],
        [0, 0.16],
        [0.07, 0.15],
        [0.18, 0.14],
        [0.29, 0.13],
        [-12, 0.22],
      ],
      start: unit(draw),
      scoop: (time) => -0.7 * fall(time, 38),
    });
    // High notes open the filter.
    const open = 9000 * clamp((midi - 50) / 12, 0, 1);
    const smooth = twoPoles(sampleRate, 0.4);
    const saw = render(1.5, sampleRate, (time) => {
      const cutoff = 5 * hz + 5200 * fall(time, 3.2) + open * (0.8 + 0.2 * fall(time, 4));
      const level = rise(time, 0.006) * (0.72 + 0.28 * fall(time, 5)) * ending(time, 1.5, 0.35);
      return smooth(stack(time), cutoff) * level;
    });
    return normalizeLong(saw, sampleRate);
  },

  slead(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sampleRate, {
      voices: [
        [-0.14, 0.16],
        [-0.06, 0.18],
        [0, 0.2],
        [0.07, 0.18],
        [0.15, 0.16],
        [12.04, 0.09],
        [-12, 0.2],
      ],
      start: unit(lcgNoise(midi * 977 + 3)),
      wave: (phase, step, detune) => (detune === -12 ? blepSquare : blepSaw)(phase, step),
    });
    const smooth = twoPoles(sampleRate, 0.42);
    const lead = render(1.6, sampleRate, (time) => {
      const soft = smooth(stack(time), 4 * hz + 5200 + 9000 * fall(time, 9));
      const level = rise(time, 0.003) * (0.86 + 0.14 * fall(time, 6)) * ending(time, 1.6, 0.25);
      return Math.tanh(1.8 * soft) * level;
    });
    return normalizeShort(lead, sampleRate);
  },

  brass(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sampleRate, {
      voices: [
        [-0.07, 0.5],
        [0.07, 0.5],
        [-12, 0.18],
      ],
      start: (detune) => ((((detune + 1) * 0.31) % 1) + 1) % 1,
      scoop: (time) => -0.33 * fall(time, 30),
    });
    const smooth = twoPoles(sampleRate, 0.4);
    const brass = render(1.4, sampleRate, (time) => {
      const blow = time < 0.035 ? time / 0.035 : 0.45 + 0.55 * fall(time - 0.035, 4);
      const soft = smooth(stack(time), 1.2 * hz + (6 * hz + 2600) * blow);
      return soft * rise(time, 0.015) * ending(time, 1.4, 0.2);
    });
    return normalizeShort(brass, sampleRate);
  },

  /** A bass for rolling sixteenths. */
  rbass(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const [upper, lower, deep] = [cycle(), cycle(0.33), cycle()];
    const smooth = twoPoles(sampleRate);
    const bass = render(0.4, sampleRate, (time) => {
      const saws =
        plainSaw(upper((hz * 1.004) / sampleRate)) + plainSaw(lower((hz * 0.996) / sampleRate));
      const soft = smooth(0.5 * saws, 2 * hz + 3800 * fall(time, 28));
      const sum = 0.8 * soft + 0.7 * Math.sin(tau * deep(hz / sampleRate));
      return Math.tanh(2.4 * sum) * rise(time, 0.002) * fall(time, 5);
    });
    return normalizeShort(bass, sampleRate);
  },

  sawb(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const [phase, deep] = [cycle(mulberry32(midi)()), cycle()];
    const smooth = twoPoles(sampleRate);
    const bass = render(1.4, sampleRate, (time) => {
      const soft = smooth(blepSaw(phase(hz / sampleRate), hz / sampleRate), 5 * hz + 260);
      const sum = soft + 0.55 * Math.sin(tau * deep(hz / 2 / sampleRate));
      return sum * rise(time, 0.004) * (0.85 + 0.15 * fall(time, 4)) * ending(time, 1.4, 0.2);
    });
    return normalizeLong(bass, sampleRate);
  },

  vibsyn(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const next = cycle(mulberry32(midi)());
    const sway = vibrato(5.8, 0.012, 0.08, 0.15);
    const smooth = twoPoles(sampleRate);
    const synth = render(1.8, sampleRate, (time) => {
      const step = (hz * sway(time)) / sampleRate;
      const phase = next(step);
      const wave = 0.55 * blepSaw(phase, step) + 0.45 * 0.5 * blepSquare(phase, step);
      const level = rise(time, 0.02) * ending(time, 1.8, 0.25) * (1 - (0.1 * time) / 1.8);
      return smooth(wave, 3.6 * hz + 900) * level;
    });
    peakEq(synth, sampleRate, 4200, -5, 0.7);
    return normalizeLong(synth, sampleRate);
  },

  sawsyn(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const phase = cycle(mulberry32(midi)());
    const smooth = twoPoles(sampleRate);
    const synth = render(1.3, sampleRate, (time) => {
      const soft = smooth(
        blepSaw(phase(hz / sampleRate), hz / sampleRate),
        3 * hz + 1400 * fall(time, 6) + 500,
      );
      return soft * rise(time, 0.004) * (0.7 + 0.3 * fall(time, 5)) * ending(time, 1.3, 0.2);
    });
    peakEq(synth, sampleRate, 4500, -4, 0.7);
    return normalizeLong(synth, sampleRate);
  },

  /** A cut-off piece of a voice. */
  vchop(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const [saw, pulse] = [cycle(), cycle(0.5)];
    const sway = vibrato(5.6, 0.006, 0.22, 0.3);
    const noise = lcgNoise(midi * 131 + 7);
    const throat = render(1.4, sampleRate, (time) => {
      const step = (hz * 2 ** ((-1.1 * fall(time, 30)) / 12) * sway(time)) / sampleRate;
      const buzz = pulse(step) < 0.18 ? 1 : -0.22;
      return 0.7 * plainSaw(saw(step)) + 0.4 * buzz + 0.06 * noise();
    });
    const formants = vowel.map(({ hz: formant, q, level }) => ({
      level,
      heard: biquadOnce(throat, sampleRate, 'bp', formant * 1.15, q),
    }));
    const voice = render(1.4, sampleRate, (time, frame) => {
      const sum = formants.reduce((all, { level, heard }) => all + level * (heard[frame] ?? 0), 0);
      return sum * rise(time, 0.012) * (1 - (0.25 * time) / 1.4) * ending(time, 1.4, 0.3);
    });
    return normalizeShort(voice, sampleRate);
  },
};

const vowel = [
  { hz: 800, q: 9, level: 1 },
  { hz: 1180, q: 10, level: 0.62 },
  { hz: 2750, q: 13, level: 0.3 },
  { hz: 3600, q: 15, level: 0.14 },
];
