import { afterEach, expect, it } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { labStore } from '../song/device-choices';
import type { LinkRecord, NodeRecord } from '../song/song-records';
import { makeSoundGraph } from '../sound/sound-graph';
import { loudness, strength } from '../sound/test-graph';
import { audioNow, makeBand } from './band';
import { tick } from './band-tick';
import { partValue } from './device-steps';
import { modulatorValue } from './modulators';
import { togglePlay } from './playback';
import { stillSong, testBand, testNode } from './test-band';

const usualLab = labStore.get();
afterEach(() => labStore.set(usualLab));

const everyStep = { len: 8, pat: 255 };

/** Renders two bars of two seconds. The first begins soon after 0. */
async function render(nodes: readonly NodeRecord[], links: readonly LinkRecord[]) {
  const seconds = 4;
  const context = new OfflineAudioContext(2, seconds * 48_000, 48_000);
  const random = mulberry32(1);
  const band = makeBand({
    openSound: () => makeSoundGraph({ context, random, isTouch: false }),
    isRunning: () => true,
    lookahead: () => 0.25,
    random,
    now: () => context.currentTime * 1000,
  });
  band.song.set((song) => ({ ...song, ...stillSong, nodes, links }));
  await togglePlay(band);
  tick(band);
  for (let time = 0.1; time < seconds; time += 0.1) {
    void context.suspend(time).then(() => {
      tick(band);
      return context.resume();
    });
  }
  const samples = (await context.startRendering()).getChannelData(0);
  /** Of some eighths of the second bar. */
  const eighths = (from: number, to: number) =>
    [band.gridStart + 2 + from / 4, band.gridStart + 2 + to / 4] as const;
  return {
    level: (from: number, to: number) => loudness(samples, ...eighths(from, to)),
    /** A high partial of the note, beside its lowest. */
    brightness: (from: number, to: number) =>
      strength(samples, 261.63 * 9, ...eighths(from, to)) /
      strength(samples, 261.63, ...eighths(from, to)),
  };
}

it('lets a device sound only on its steps', async () => {
  const nodes = [
    testNode(1, everyStep),
    testNode(2, { part: 'filter', len: 8, pat: 0b0000_1111, vol: 0.7 }),
  ];
  const { level, brightness } = await render(nodes, [{ a: 1, b: 2, type: 'feed', w: 1 }]);
  expect(level(1, 4)).toBeGreaterThan(1.5 * level(5, 8));
  expect(brightness(5, 8)).toBeGreaterThan(1.5 * brightness(1, 4));
});

it('moves volumes and cutoffs with modulators while the lab has them', async () => {
  const fast = testNode(3, { part: 'lfo', y: 0 });
  const volume = () => render([testNode(1, everyStep), fast], [{ a: 3, b: 1, type: 'mod', w: 1 }]);
  const height = () =>
    render(
      [testNode(1, everyStep), testNode(2, { ...everyStep, part: 'filter', y: 0.4 }), fast],
      [
        { a: 1, b: 2, type: 'feed', w: 1 },
        { a: 3, b: 2, type: 'mod', w: 1 },
      ],
    );
  // The wave is highest after a quarter of the bar and lowest after three.
  const still = await volume();
  expect(still.level(2, 3) / still.level(6, 7)).toBeCloseTo(1, 0);
  const stillBright = await height();
  labStore.set((lab) => ({ ...lab, ctrl: true }));
  const moved = await volume();
  expect(moved.level(2, 3)).toBeGreaterThan(2 * moved.level(6, 7));
  const { brightness } = await height();
  const ratio = stillBright.brightness(2, 3) / stillBright.brightness(6, 7);
  expect(brightness(2, 3) / brightness(6, 7)).toBeGreaterThan(1.5 * ratio);
});

it('rolls a new value on each step of a random modulator', async () => {
  const dice = testNode(1, { part: 'rand', y: 0.15, len: 2, pat: 1, div: 4 });
  const links: LinkRecord[] = [{ a: 1, b: 2, type: 'mod' }];
  const { band, run } = testBand({ nodes: [dice, testNode(2)], links });
  expect(modulatorValue(band, dice, 0)).toBe(0.5);
  await togglePlay(band);
  run(4);
  const values = [0, 0.4, 0.9, 1.1].map((later) =>
    modulatorValue(band, dice, audioNow(band) - 1 + later),
  );
  expect(values.every((value) => value >= 0 && value <= 1)).toBe(true);
  expect(new Set(values).size).toBeGreaterThan(1);
  // It holds until the next step, and what is rolled ahead doesn't count yet.
  expect(band.nodes.get(1)?.rolls?.length).toBeLessThan(4);
  expect(band.pulses.get('1>2')?.length).toBeGreaterThan(0);
});

it('shows the way of a sound through devices, and nothing where none passes', async () => {
  const device = (id: number) => testNode(id, { ...everyStep, part: 'echo' });
  const feed = (a: number, b: number): LinkRecord => ({ a, b, type: 'feed' });
  const nodes = [testNode(1), device(2), device(3), device(4), device(5)];
  const links = [feed(1, 2), feed(2, 3), feed(4, 5)];
  const { band, run } = testBand({ nodes, links });
  await togglePlay(band);
  run(3);
  const shown = links.filter(({ a, b }) => (band.pulses.get(`${a}>${b}`)?.length ?? 0) > 0);
  expect(shown).toEqual([feed(1, 2), feed(2, 3)]);
});

it('says what the place of a part on the board means', () => {
  const { band } = testBand();
  const labels = (['string', 'filter', 'echo', 'room', 'crush', 'lfo', 'rand'] as const).map(
    (part) => [0.01, 0.5, 0.99].map((y) => partValue(band, { ...testNode(1, { y }), part }).label),
  );
  expect(labels).toEqual([
    ['F5', 'C4', 'G2'],
    ['2.8k', '1.0k', '392'],
    ['1/16', '1/4', '1/2'],
    ['밝게', '가운데', '어둡게'],
    ['24단', '14단', '3단'],
    ['1마디', '4마디', '16마디'],
    ['폭 100', '폭 65', '폭 20'],
  ]);
});
