import { mulberry32 } from '~/base/seeded-draws';

import { breathBand, cycle, ending, fall, rise, vibrato } from './note-curves';
import {
  blepSaw,
  blepSquare,
  lcgNoise,
  normalizeLong,
  noteHz,
  peakEq,
  render,
  tau,
  twoPoles,
  type Samples,
} from './signal-kit';

interface Wind {
  readonly seconds: number;
  readonly wave: (phase: number, step: number) => number;
  /** How many semitones the pitch is off, while it settles. */
  readonly scoop?: (time: number) => number;
  readonly vibrato: readonly [from: number, depth: number];
  /** What the filter lets through; `blow` rises from 0 to 1 with the breath. */
  readonly cutoff: (time: number, blow: number, hz: number) => number;
  readonly attack: number;
  readonly breath: number;
  readonly seed: number;
  /** The resonances of the instrument: Hz, dB and Q. */
  readonly body: readonly (readonly [hz: number, gainDb: number, q: number])[];
}

const windVoice =
  (wind: Wind) =>
  (midi: number, sampleRate: number): Samples => {
    const { seconds, wave, scoop = () => 0, cutoff, attack } = wind;
    const hz = noteHz(midi);
    const [from, depth] = wind.vibrato;
    const sway = vibrato(5.1, depth, from, 0.5);
    const phase = cycle(mulberry32(midi)());
    const smooth = twoPoles(sampleRate);
    const breath = breathBand(lcgNoise(wind.seed), 0.25, 0.05);
    const samples = render(seconds, sampleRate, (time) => {
      const step = (hz * 2 ** (scoop(time) / 12) * sway(time)) / sampleRate;
      const blow = rise(time, attack);
      const tone = smooth(wave(phase(step), step), cutoff(time, blow, hz));
      const air = breath() * wind.breath * (0.35 + 0.65 * fall(time, 7));
      return (
        (tone + air) * blow ** 1.3 * ending(time, seconds, 0.3) * (1 - (0.12 * time) / seconds)
      );
    });
    for (const [edge, gainDb, q] of wind.body) peakEq(samples, sampleRate, edge, gainDb, q);
    return normalizeLong(samples, sampleRate);
  };

export const windVoices = {
  sax: windVoice({
    seconds: 1.8,
    wave: blepSaw,
    scoop: (time) => -0.45 * fall(time, 26),
    vibrato: [0.35, 0.0065],
    cutoff: (_t, blow, hz) => hz * (1.4 + 4.2 * blow) + 650 * blow,
    attack: 0.06,
    breath: 0.9,
    seed: 4711,
    body: [
      [520, 6, 1.1],
      [1500, 7, 1.5],
      [2900, 2, 2],
    ],
  }),
  trumpet: windVoice({
    seconds: 1.6,
    wave: blepSaw,
    scoop: (time) => -0.3 * fall(time, 40),
    vibrato: [0.45, 0.005],
    cutoff: (time, blow, hz) => hz * (1.2 + 6.5 * blow * (0.7 + 0.3 * fall(time, 9))) + 300,
    attack: 0.028,
    breath: 0.35,
    seed: 2357,
    body: [
      [1250, 8, 1.3],
      [280, -7, 0.8],
    ],
  }),
  clarinet: windVoice({
    seconds: 1.6,
    wave: blepSquare,
    vibrato: [0.4, 0.003],
    cutoff: (_t, blow, hz) => hz * (2 + 2.6 * blow) + 500,
    attack: 0.035,
    breath: 0.6,
    seed: 1213,
    body: [[1500, 3, 1.2]],
  }),
  /** A synthesiser that is played like a wind instrument. */
  sqlead: windVoice({
    seconds: 1.6,
    wave: blepSquare,
    vibrato: [0.25, 0.004],
    cutoff: (_t, _blow, hz) => 10 * hz + 2400,
    attack: 0.008,
    breath: 0,
    seed: 5150,
    body: [[3000, 2.5, 0.8]],
  }),

  flute(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const phase = cycle();
    const sway = vibrato(5.2, 0.006, 0.25, 0.4);
    const draw = mulberry32(midi);
    const breath = breathBand(() => 2 * draw() - 1, 0.25, 0.05);
    const flute = render(1.5, sampleRate, (time) => {
      const angle = tau * phase((hz * sway(time)) / sampleRate);
      const tone = Math.sin(angle) + 0.18 * Math.sin(2 * angle) + 0.06 * Math.sin(3 * angle);
      const air = 1.6 * breath() * (0.25 + 0.5 * fall(time, 8));
      return (
        (0.85 * tone + air) * rise(time, 0.09) * ending(time, 1.5, 0.35) * (1 - (0.15 * time) / 1.5)
      );
    });
    return normalizeLong(flute, sampleRate);
  },

  ocarina(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const phase = cycle();
    const sway = vibrato(4.8, 0.004, 0.3, 0.4);
    const breath = breathBand(lcgNoise(31_337), 0.3, 0.06);
    const ocarina = render(1.3, sampleRate, (time) => {
      const angle = tau * phase((hz * sway(time)) / sampleRate);
      const tone = Math.sin(angle) + 0.05 * Math.sin(2 * angle) + 0.09 * Math.sin(3 * angle);
      const air = 0.9 * breath() * fall(time, 14);
      return (tone + air) * rise(time, 0.05) * ending(time, 1.3, 0.3) * (1 - (0.2 * time) / 1.3);
    });
    return normalizeLong(ocarina, sampleRate);
  },

  /** Two reeds, each a narrow pulse. */
  accordion(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const draw = mulberry32(midi);
    const reeds = [-0.07, 0.07].map((detune) => ({
      step: (hz * 2 ** (detune / 12)) / sampleRate,
      phase: cycle(draw()),
    }));
    const smooth = twoPoles(sampleRate);
    const accordion = render(1.6, sampleRate, (time) => {
      let sum = 0;
      for (const { step, phase } of reeds) {
        const now = phase(step);
        sum += 0.5 * (blepSaw(now, step) - blepSaw((now + 0.3) % 1, step));
      }
      const bellows = 1 + 0.06 * Math.sin(tau * 2.2 * time);
      return smooth(sum, 5 * hz + 1600) * rise(time, 0.045) * ending(time, 1.6, 0.25) * bellows;
    });
    return normalizeLong(accordion, sampleRate);
  },
};
