import { mulberry32 } from '~/base/seeded-draws';

import { clamp } from '../harmony/pitch-sets';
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
  readonly scoop?: (t: number) => number;
  readonly wave?: (phase: number, step: number, detune: number) => number;
}

/** The sum of detuned saws, sample by sample. */
function sawStack(
  hz: number,
  sr: number,
  { voices, start, scoop = () => 0, wave = blepSaw }: SawStack,
): (t: number) => number {
  const saws = voices.map(([detune, level]) => ({
    detune,
    level,
    step: (hz * 2 ** (detune / 12)) / sr,
    phase: cycle(start(detune)),
  }));
  return (t) => {
    const bend = 2 ** (scoop(t) / 12);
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
  pad(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sr, {
      voices: [-0.12, -0.05, 0, 0.06, 0.13].map((detune) => [detune, 0.2]),
      start: mulberry32(midi),
    });
    const smooth = twoPoles(sr);
    const pad = render(3.6, sr, (t) => {
      const cutoff = 2.2 * hz + 900 * rise(t, 1.4) * fall(t, 0.5);
      return smooth(stack(t), cutoff) * rise(t, 1.1) ** 2 * ending(t, 3.6, 1.2);
    });
    return normalizeLong(pad, sr);
  },

  /** Eight saws, one of them an octave below. */
  saw(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const draw = lcgNoise(midi * 7919);
    const stack = sawStack(hz, sr, {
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
      scoop: (t) => -0.7 * fall(t, 38),
    });
    // High notes open the filter.
    const open = 9000 * clamp((midi - 50) / 12, 0, 1);
    const smooth = twoPoles(sr, 0.4);
    const saw = render(1.5, sr, (t) => {
      const cutoff = 5 * hz + 5200 * fall(t, 3.2) + open * (0.8 + 0.2 * fall(t, 4));
      const level = rise(t, 0.006) * (0.72 + 0.28 * fall(t, 5)) * ending(t, 1.5, 0.35);
      return smooth(stack(t), cutoff) * level;
    });
    return normalizeLong(saw, sr);
  },

  slead(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sr, {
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
    const smooth = twoPoles(sr, 0.42);
    const lead = render(1.6, sr, (t) => {
      const soft = smooth(stack(t), 4 * hz + 5200 + 9000 * fall(t, 9));
      const level = rise(t, 0.003) * (0.86 + 0.14 * fall(t, 6)) * ending(t, 1.6, 0.25);
      return Math.tanh(1.8 * soft) * level;
    });
    return normalizeShort(lead, sr);
  },

  brass(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const stack = sawStack(hz, sr, {
      voices: [
        [-0.07, 0.5],
        [0.07, 0.5],
        [-12, 0.18],
      ],
      start: (detune) => ((((detune + 1) * 0.31) % 1) + 1) % 1,
      scoop: (t) => -0.33 * fall(t, 30),
    });
    const smooth = twoPoles(sr, 0.4);
    const brass = render(1.4, sr, (t) => {
      const blow = t < 0.035 ? t / 0.035 : 0.45 + 0.55 * fall(t - 0.035, 4);
      const soft = smooth(stack(t), 1.2 * hz + (6 * hz + 2600) * blow);
      return soft * rise(t, 0.015) * ending(t, 1.4, 0.2);
    });
    return normalizeShort(brass, sr);
  },

  /** A bass for rolling sixteenths. */
  rbass(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const [upper, lower, deep] = [cycle(), cycle(0.33), cycle()];
    const smooth = twoPoles(sr);
    const bass = render(0.4, sr, (t) => {
      const saws = plainSaw(upper((hz * 1.004) / sr)) + plainSaw(lower((hz * 0.996) / sr));
      const soft = smooth(0.5 * saws, 2 * hz + 3800 * fall(t, 28));
      const sum = 0.8 * soft + 0.7 * Math.sin(tau * deep(hz / sr));
      return Math.tanh(2.4 * sum) * rise(t, 0.002) * fall(t, 5);
    });
    return normalizeShort(bass, sr);
  },

  sawb(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const [phase, deep] = [cycle(mulberry32(midi)()), cycle()];
    const smooth = twoPoles(sr);
    const bass = render(1.4, sr, (t) => {
      const soft = smooth(blepSaw(phase(hz / sr), hz / sr), 5 * hz + 260);
      const sum = soft + 0.55 * Math.sin(tau * deep(hz / 2 / sr));
      return sum * rise(t, 0.004) * (0.85 + 0.15 * fall(t, 4)) * ending(t, 1.4, 0.2);
    });
    return normalizeLong(bass, sr);
  },

  vibsyn(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const next = cycle(mulberry32(midi)());
    const sway = vibrato(5.8, 0.012, 0.08, 0.15);
    const smooth = twoPoles(sr);
    const synth = render(1.8, sr, (t) => {
      const step = (hz * sway(t)) / sr;
      const phase = next(step);
      const wave = 0.55 * blepSaw(phase, step) + 0.45 * 0.5 * blepSquare(phase, step);
      const level = rise(t, 0.02) * ending(t, 1.8, 0.25) * (1 - (0.1 * t) / 1.8);
      return smooth(wave, 3.6 * hz + 900) * level;
    });
    peakEq(synth, sr, 4200, -5, 0.7);
    return normalizeLong(synth, sr);
  },

  sawsyn(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const phase = cycle(mulberry32(midi)());
    const smooth = twoPoles(sr);
    const synth = render(1.3, sr, (t) => {
      const soft = smooth(blepSaw(phase(hz / sr), hz / sr), 3 * hz + 1400 * fall(t, 6) + 500);
      return soft * rise(t, 0.004) * (0.7 + 0.3 * fall(t, 5)) * ending(t, 1.3, 0.2);
    });
    peakEq(synth, sr, 4500, -4, 0.7);
    return normalizeLong(synth, sr);
  },

  /** A cut-off piece of a voice. */
  vchop(midi: number, sr: number): Samples {
    const hz = noteHz(midi);
    const [saw, pulse] = [cycle(), cycle(0.5)];
    const sway = vibrato(5.6, 0.006, 0.22, 0.3);
    const noise = lcgNoise(midi * 131 + 7);
    const throat = render(1.4, sr, (t) => {
      const step = (hz * 2 ** ((-1.1 * fall(t, 30)) / 12) * sway(t)) / sr;
      const buzz = pulse(step) < 0.18 ? 1 : -0.22;
      return 0.7 * plainSaw(saw(step)) + 0.4 * buzz + 0.06 * noise();
    });
    const formants = vowel.map(({ hz: formant, q, level }) => ({
      level,
      heard: biquadOnce(throat, sr, 'bp', formant * 1.15, q),
    }));
    const voice = render(1.4, sr, (t, frame) => {
      const sum = formants.reduce((all, { level, heard }) => all + level * (heard[frame] ?? 0), 0);
      return sum * rise(t, 0.012) * (1 - (0.25 * t) / 1.4) * ending(t, 1.4, 0.3);
    });
    return normalizeShort(voice, sr);
  },
};

const vowel = [
  { hz: 800, q: 9, level: 1 },
  { hz: 1180, q: 10, level: 0.62 },
  { hz: 2750, q: 13, level: 0.3 },
  { hz: 3600, q: 15, level: 0.14 },
];
