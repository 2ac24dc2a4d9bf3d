import { expect, it } from 'vitest';

import { chordAtDegree } from '../harmony/scale-chords';
import { chordTypes } from '../tables/chord-types';
import { bossaVoicing } from './close-voicing';

it('gives a guitar chords that a hand can play, one near the other', () => {
  let before: readonly number[] | null = null;
  for (let root = 0; root < 36; root += 1) {
    for (const { id, intervals } of chordTypes.filter((type) => type.intervals.length >= 3)) {
      const chord = chordAtDegree('chromatic', root * 5, 0, id, true, true);
      const notes: readonly number[] = bossaVoicing(chord, before);
      const [low = 0, next = 0] = notes;
      expect(notes.length, id).toBe(Math.max(3, intervals.length - 1));
      expect(low >= 48 && Math.max(...notes) <= 67, `${id}: ${notes.join()}`).toBe(true);
      expect(next - low, `${id}: ${notes.join()}`).toBeGreaterThan(1);
      const middle = notes.reduce((sum, midi) => sum + midi, 0) / notes.length;
      if (before) {
        const last = before.reduce((sum, midi) => sum + midi, 0) / before.length;
        expect(Math.abs(middle - last)).toBeLessThan(7);
      }
      before = notes;
    }
  }
});
