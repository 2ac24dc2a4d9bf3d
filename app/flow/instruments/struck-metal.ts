import { mulberry32 } from '~/base/seeded-draws';

import { addPartial, ending, fall } from './note-curves';
import { normalizeLong, normalizeShort, noteHz, silence, tau, type Samples } from './signal-kit';

/** Ratio to the fundamental, level, and how fast it dies away. */
type Partial = readonly [ratio: number, level: number, decay: number];

/** Partials that ring after a strike, whose noise is as loud as `amount` says. */
function modalBank(
  midi: number,
  sampleRate: number,
  seconds: number,
  partials: readonly Partial[],
  amount: number,
): Samples {
  const samples = silence(seconds, sampleRate);
  const hz = noteHz(midi);
  for (const [ratio, level, decay] of partials) {
    if (hz * ratio > 0.45 * sampleRate) continue;
    addPartial(samples, sampleRate, { hz: hz * ratio, level, decay, phase: 0 });
  }
  const draw = mulberry32(midi);
  let strike = 0;
  for (const [frame, value] of samples.entries()) {
    const time = frame / sampleRate;
    if (time < 0.03) strike += 0.3 * (2 * draw() - 1 - strike);
    const knock = time < 0.03 ? amount * strike * fall(time, 260) : 0;
    // A bowl still rings when its note is over.
    samples[frame] = (value + knock) * ending(time, seconds, seconds / 5);
  }
  return normalizeShort(samples, sampleRate);
}

const bell = [
  [1, 1, 2.6],
  [2.76, 0.45, 5],
  [5.4, 0.22, 9],
  [8.93, 0.1, 14],
] as const;

const mallet = [
  [1, 1, 3.2],
  [3.99, 0.35, 9],
  [10.65, 0.12, 20],
] as const;

const box = [
  [1, 1, 2.2],
  [2.01, 0.25, 4],
  [3.9, 0.12, 8],
  [6.2, 0.05, 12],
] as const;

const bowl = [
  [1, 1, 0.45],
  [1.0035, 0.8, 0.5],
  [2.71, 0.45, 0.8],
  [2.717, 0.35, 0.85],
  [5.15, 0.2, 1.4],
  [8.4, 0.08, 2.2],
] as const;

const bars = [
  [1, 1, 1.1],
  [4, 0.28, 4.5],
  [10, 0.06, 10],
] as const;

export const struckMetal = {
  bell: (midi: number, sampleRate: number) => modalBank(midi + 12, sampleRate, 1.8, bell, 0.35),
  mallet: (midi: number, sampleRate: number) => modalBank(midi, sampleRate, 1.6, mallet, 0.5),
  box: (midi: number, sampleRate: number) => modalBank(midi + 12, sampleRate, 2.4, box, 0.25),
  bowl: (midi: number, sampleRate: number) => modalBank(midi, sampleRate, 6, bowl, 0.15),
  /** Its motor turns the sound down and up again. */
  vibes(midi: number, sampleRate: number): Samples {
    const samples = modalBank(midi, sampleRate, 3.2, bars, 0.25).map((value, frame) => {
      const turn = Math.sin((tau * 5.4 * frame) / sampleRate - Math.PI / 2);
      return value * (1 - 0.3 * (0.5 + 0.5 * turn));
    });
    return normalizeLong(samples, sampleRate);
  },
};
