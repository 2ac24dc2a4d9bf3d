import { expect, test } from 'vitest';

import type { SongState } from '../song/song-records';
import type { SectionName } from './band';
import { drumHits } from './drum-line';
import { testBand } from './test-band';

const drumPat = {
  kick: 0x0101,
  snare: 0x1010,
  hat: 0x5555,
  ghost: 0x8000,
  clap: 0,
  shake: 0xffff,
  rim: [1, 2],
  thin: ['shake'],
  turn: { kick: 0x1111 },
};

/** How often each drum is struck in a bar. */
function barOf(bar: number, song: Partial<SongState>, name: SectionName = 'full', breath = 0.5) {
  const { band } = testBand({ drumPat, ...song });
  band.section.name = name;
  band.breath.density = breath;
  const counts: Record<string, number> = {};
  for (let step = 0; step < 16; step += 1) {
    for (const { inst, midi } of drumHits(band, bar * 2 + step / 8)) {
      const name = inst === 'drum' ? `drum ${midi}` : inst;
      counts[name] = (counts[name] ?? 0) + 1;
    }
  }
  return counts;
}

test('the drums thin out with section, feel and breath', () => {
  const whole = { 'drum 40': 2, 'drum 68': 2, 'drum 80': 8, 'drum 66': 1, shaker: 16, rim: 1 };
  expect(barOf(0, {})).toEqual(whole);
  expect(barOf(3, {})).toEqual({ ...whole, 'drum 40': 4 });
  expect(barOf(0, { drumFeel: 'light' })).toEqual({ 'drum 40': 2, 'drum 80': 8, shaker: 16 });
  expect(barOf(0, {}, 'build')).toEqual(barOf(0, { drumFeel: 'light' }));
  expect(barOf(0, {}, 'thin')).toEqual({ shaker: 16 });
  expect(barOf(0, {}, 'brk')).toEqual({});
  expect(barOf(0, { drumFeel: 'rest' })).toEqual({});
  expect(barOf(0, { sway: 0.5 }, 'full', 0.5)).toMatchObject({ shaker: 8 });
  expect(barOf(0, { sway: 0.5 }, 'full', 0.2)).toEqual({ 'drum 40': 1 });
});
