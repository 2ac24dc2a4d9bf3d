import { expect, test } from 'vitest';

import { nextChord } from './chord-track';
import { bassNote } from './bass-line';
import { testBand } from './test-band';
import type { SongState } from '../song/song-records';

/** What the bass plays in three bars of C, C and A minor, by sixteenth. */
function bassOf(song: Partial<SongState>): string[] {
  const { band } = testBand({ chord: true, prog: [0, 0, 5], cols: [null, null, null], ...song });
  for (const time of [0, 2, 4]) nextChord(band, time);
  return Array.from({ length: 48 }, (_, step) => step).flatMap((step) => {
    const note = bassNote(band, step / 8);
    return note ? [`${step}:${note.midi}`] : [];
  });
}

test('the bass follows the chords as its mode says', () => {
  expect(bassOf({ bassMode: 'pattern' })).toEqual([
    '0:36',
    '8:43',
    '16:36',
    '24:43',
    '32:33',
    '40:40',
  ]);
  expect(bassOf({ bassMode: 'changes' })).toEqual(['0:36', '32:33']);
  expect(bassOf({ bassMode: 'pedal', root: 9 })).toEqual(['0:33', '16:33', '32:33']);
  expect(bassOf({ bassMode: 'rest' })).toEqual([]);
  const bassPat = { div: 16, pat: 0b1001 };
  const own = bassOf({ bassMode: 'pattern', motif: true, bassPat });
  expect(own.map((note) => note.split(':')[0])).toEqual(['0', '3', '16', '19', '32', '35']);
});
