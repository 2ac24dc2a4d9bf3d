import { afterEach, expect, test, vi } from 'vitest';

import { labStore } from '../song/device-choices';
import type { NodeRecord, SongState } from '../song/song-records';
import { openBandSound } from './band-sound';
import { emitNote } from './play-note';
import { testBand, testNode } from './test-band';

const usualLab = labStore.get();
afterEach(() => {
  vi.restoreAllMocks();
  labStore.set(usualLab);
});

/** The starts of a node's step, in ms after it. */
function startsOf(fields: Partial<NodeRecord>, song: Partial<SongState> = {}): number[] {
  const starts = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  const { band } = testBand(song);
  const sounding = openBandSound(band);
  starts.mockClear();
  emitNote(sounding, { node: testNode(1, fields), time: 4 });
  return starts.mock.calls.map(([when = 0]) => Math.round((when - 4) * 1000));
}

test('a step sounds as its node, its effect and its marks say', () => {
  expect(startsOf({})).toEqual([0]);
  expect(startsOf({}, { M: { ...testBand().band.song.get().M, dens: 0 } })).toEqual([]);
  expect(startsOf({ inst: 'saw' })).toEqual([0, 0, 0]);
  expect(startsOf({ inst: 'pad' })).toEqual([0, 30]);
  expect(startsOf({ fx: 'shimmer' })).toEqual([0, 30]);
  expect(startsOf({ fx: 'shimmer' }, { fxOff: ['shimmer'] })).toEqual([0]);
  expect(startsOf({ fx: 'revverb' })).toEqual([0, 250]);
  expect(startsOf({ fx: 'stutter' }).slice(0, 3)).toEqual([0, 63, 125]);
  expect(startsOf({ fx: 'grain' }).length).toBeGreaterThan(3);
  // Marks and arpeggios are the lab's.
  expect(startsOf({ arp: true, orn: 'tr' })).toEqual([0]);
  labStore.set({ ...usualLab, expr: true, arp: true });
  expect(startsOf({ arp: true })).toEqual([0, 34, 68, 102, 136, 170]);
  expect(startsOf({ orn: 'tr' })).toEqual([0, 65, 130]);
  expect(startsOf({ orn: 'grace' })).toEqual([-70, 0]);
});
