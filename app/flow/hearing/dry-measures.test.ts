import { expect, test } from 'vitest';

import { hammeredPiano } from '../instruments/hammered-piano';
import { silence } from '../instruments/signal-kit';
import { energyInHarmony, notesOnTime, stepsIn, type DueNote } from './dry-measures';
import { hearingRate } from './sound-measures';

/** Two bars of piano, C major and A minor, whose notes all last for the bar. */
const notes = [48, 64, 67, 72, 57, 64, 69, 72].map((midi, place) => ({
  midi,
  time: 0.1 + place / 2,
}));
const stretches = [
  { from: 0.1, to: 2.1, chord: [0, 4, 7], scale: [0, 2, 4, 5, 7, 9, 11] },
  { from: 2.1, to: 4.1, chord: [9, 0, 4], scale: [0, 2, 4, 5, 7, 9, 11] },
];

function play(change: (note: DueNote) => Partial<DueNote & { readonly seconds: number }>) {
  const samples = silence(4.5, hearingRate);
  for (const note of notes) {
    const { time, midi, seconds } = { seconds: 1.8, ...note, ...change(note) };
    const from = Math.round(time * hearingRate);
    const wave = hammeredPiano(midi, hearingRate).subarray(0, seconds * hearingRate);
    for (const [frame, value] of wave.entries()) {
      const left = (wave.length - frame) / hearingRate;
      const fade = seconds === 1.8 ? Math.min(1, left / 0.05) : 1;
      samples[from + frame] = (samples[from + frame] ?? 0) + 0.2 * value * fade;
    }
  }
  return {
    onTime: notesOnTime(samples, notes),
    ...energyInHarmony(samples, stretches),
    steps: stepsIn(
      samples,
      notes.map(({ time }) => time),
    ).length,
  };
}

test('a clean song is found clean', () => {
  const { onTime, scale, chord, steps } = play(() => ({}));
  expect(onTime).toBe(1);
  expect(Math.min(scale, chord)).toBeGreaterThan(0.85);
  expect(steps).toBe(0);
});

test('late notes, wrong notes and notes that break off are heard', () => {
  expect(play(({ time }) => ({ time: time + 0.04 })).onTime).toBeLessThan(0.3);
  expect(play(({ midi }) => ({ midi: midi + 1 })).scale).toBeLessThan(0.6);
  expect(play(() => ({ seconds: 0.3 })).steps).toBeGreaterThan(0);
});
