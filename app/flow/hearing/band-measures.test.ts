import { expect, it } from 'vitest';

import { emptySong } from '../song/song-records';
import { beatSpread, melodyLead } from './band-measures';
import type { HeardBar, HeardSong } from './offline-song';
import { hearingRate } from './sound-measures';

const bars = [0, 2, 4, 6, 8].map((from): HeardBar => ({
  from,
  to: from + 2,
  scale: [],
  chord: [],
  section: 'full',
}));

/** Ten seconds of a tone whose level changes with the second phrase. */
function tone(hz: number, first: number, second: number): HeardSong {
  const left = Float32Array.from({ length: 10 * hearingRate }, (_, i) => {
    const level = i < 8 * hearingRate ? first : second;
    return level * Math.sin((2 * Math.PI * hz * i) / hearingRate);
  });
  return { sound: { left, right: left }, song: emptySong, notes: [], bars };
}

it('finds the phrase in which a melody leads least', () => {
  const others = tone(500, 0.1, 0.1);
  expect(melodyLead(tone(700, 0.2, 0.1), others)).toBeCloseTo(0, 0);
  expect(melodyLead(tone(700, 0.2, 0), others)).toBeCloseTo(6, 0);
  // Below the voices, nobody competes with it.
  expect(melodyLead(tone(700, 0.1, 0.1), tone(80, 0.5, 0.5))).toBeGreaterThan(30);
  expect(melodyLead(tone(700, 0, 0), others)).toBeUndefined();
});

it('finds the beat that a band begins least together', () => {
  const song = { ...emptySong, bpm: 120 };
  const kick = { inst: 'k80', midi: 40 };
  const bass = { inst: 'slap', midi: 40 };
  const chord = { inst: 'dx', midi: 60 };
  const notes = [
    { ...kick, time: 0 },
    { ...bass, time: 0.004 },
    { ...chord, time: 0.5 },
    { ...bass, time: 0.51 },
    // A strummed string, and an eighth that comes early, on purpose.
    { ...chord, time: 0.52 },
    { ...chord, time: 0.75 },
    { ...kick, time: 1 },
  ];
  expect(beatSpread({ notes, bars, song })).toBeCloseTo(10, 3);
  expect(beatSpread({ notes: notes.slice(-2), bars, song })).toBeUndefined();
});
