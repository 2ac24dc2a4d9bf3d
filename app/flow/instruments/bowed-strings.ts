import { clamp } from '~/base/numbers';
import { mulberry32 } from '~/base/seeded-draws';

import { cycle, ending, fall, rise, vibrato } from './note-curves';
import {
  blepSaw,
  lcgNoise,
  normalizeLong,
  noteHz,
  peakEq,
  render,
  tau,
  twoPoles,
  type Samples,
} from './signal-kit';

/** The resonances of a violin's body. */
const body = [
  [280, 4, 1.4],
  [460, 3, 2],
  [700, -4, 2],
  [1050, 2.5, 2.5],
  [1500, -4, 2],
  [2300, 1.5, 1.6],
  [4200, -7, 0.7],
  [7000, -8, 0.7],
] as const;

function violinBody(samples: Samples, sampleRate: number): Samples {
  for (const [hz, gainDb, q] of body) peakEq(samples, sampleRate, hz, gainDb, q);
  return normalizeLong(samples, sampleRate);
}

export const bowedStrings = {
  /** Three players who don't agree wholly. */
  strings(midi: number, sampleRate: number): Samples {
    const seconds = 2.2;
    const hz = noteHz(midi);
    const draw = mulberry32(midi);
    const players = [
      { detune: -0.05, level: 0.3, rate: 5.3 },
      { detune: 0, level: 0.34, rate: 5.75 },
      { detune: 0.055, level: 0.3, rate: 6.1 },
    ].map((player) => ({
      ...player,
      pitch: hz * 2 ** (player.detune / 12),
      phase: cycle(draw()),
    }));
    const smooth = twoPoles(sampleRate);
    const noise = lcgNoise(2025);
    let bow = 0;
    const strings = render(seconds, sampleRate, (time) => {
      const depth = 0.0045 * clamp((time - 0.2) / 0.5, 0, 1);
      let sum = 0;
      for (const { detune, level, rate, pitch, phase } of players) {
        const step = (pitch * (1 + depth * Math.sin(tau * rate * time + detune * 40))) / sampleRate;
        sum += level * blepSaw(phase(step), step);
      }
      bow += 0.3 * (noise() - bow);
      const stroke =
        rise(time, 0.13) ** 1.5 * ending(time, seconds, 0.5) * (1 - (0.12 * time) / seconds);
      return (smooth(sum, 2.2 * hz + 1300) + 0.06 * bow * fall(time, 7)) * stroke;
    });
    return violinBody(strings, sampleRate);
  },

  violin(midi: number, sampleRate: number): Samples {
    const seconds = 1.8;
    const hz = noteHz(midi);
    const phase = cycle(mulberry32(midi)());
    const sway = vibrato(6.1, 0.0055, 0.12, 0.25);
    const smooth = twoPoles(sampleRate);
    const noise = lcgNoise(3089);
    let dull = 0;
    const violin = render(seconds, sampleRate, (time) => {
      const onset = rise(time, 0.025);
      const step = (hz * sway(time) * 2 ** ((-0.12 * fall(time, 35)) / 12)) / sampleRate;
      const tone = smooth(blepSaw(phase(step), step), hz * (1.6 + 2.2 * onset) + 1500);
      const draw = noise();
      const bow = draw - dull;
      dull += 0.2 * (draw - dull);
      const stroke = onset ** 1.2 * ending(time, seconds, 0.25) * (1 - (0.1 * time) / seconds);
      return (tone + bow * (0.1 * fall(time, 40) + 0.012)) * stroke;
    });
    return violinBody(violin, sampleRate);
  },
};
