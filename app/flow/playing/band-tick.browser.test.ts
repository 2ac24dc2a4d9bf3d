import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { labStore, pickStore } from '../song/device-choices';
import type { LinkRecord, NodeRecord } from '../song/song-records';
import { newSong, togglePlay } from './playback';
import { testBand, testNode } from './test-band';

const usualLab = labStore.get();
const started: { readonly when: number; readonly rate: number; readonly length: number }[] = [];

beforeEach(() => {
  started.length = 0;
  const { start } = AudioBufferSourceNode.prototype;
  vi.spyOn(AudioBufferSourceNode.prototype, 'start').mockImplementation(function (
    this: AudioBufferSourceNode,
    when = 0,
    ...rest
  ) {
    const { buffer, playbackRate } = this;
    started.push({ when, rate: playbackRate.value, length: buffer?.length ?? 0 });
    start.call(this, when, ...rest);
  });
});

afterEach(() => {
  vi.restoreAllMocks();
  labStore.set(usualLab);
});

test.each([
  { style: 'dream', mood: 'Rain', count: 24 },
  { style: 'jazz', mood: 'Manouche', count: 12 },
])(
  'a song number gives the same notes, however early or late they are planned: $mood',
  async (pick) => {
    pickStore.set(pick);
    const play = async (every: number, hiddenFrom = Infinity) => {
      const { band, clock, played, run } = testBand();
      newSong(band, 'abc123');
      await togglePlay(band);
      started.length = 0;
      while (clock.now < 40) {
        clock.lookahead = clock.now >= hiddenFrom && clock.now < hiddenFrom + 10 ? 2 : 0.25;
        run(1, every);
      }
      return {
        steps: played
          .filter(({ time }) => time < 40)
          .sort((a, b) => a.time - b.time || a.id - b.id),
        notes: started.filter(({ when }) => when < 40).sort((a, b) => a.when - b.when),
      };
    };
    const song = await play(0.025);
    expect(song.notes.length).toBeGreaterThan(60);
    expect(await play(0.1)).toEqual(song);
    expect(await play(0.2)).toEqual(song);
    expect(await play(0.1, 10)).toEqual(song);
  },
);

test('patterns that are linked begin together', async () => {
  const hitsOfSecond = async (type: LinkRecord['type'], first: Partial<NodeRecord>) => {
    const nodes = [testNode(1, first), testNode(2)];
    const { band, played, run } = testBand({ nodes, links: [{ a: 1, b: 2, type }] });
    await togglePlay(band);
    run(5, 0.1);
    const steps = played.filter(({ id, time }) => id === 2 && time < 5);
    // None is left out and none comes twice.
    expect(steps.map(({ time }) => Math.round((time - 0.06) * 4))).toEqual([...Array(20).keys()]);
    return steps.filter(({ isHeard }) => isHeard).map(({ time }) => +time.toFixed(6));
  };
  // The first comes to its end each second; alone, the second begins every two seconds.
  expect(await hitsOfSecond('sync', { len: 4 })).toEqual([0.06, 1.06, 2.06, 3.06, 4.06]);
  expect(await hitsOfSecond('pos', { len: 5 })).toEqual([0.06, 1.31, 2.56, 3.81]);
  expect(await hitsOfSecond('open', { len: 4 })).toEqual([0.06, 2.06, 4.06]);
});

test('links of the lab answer, harmonise and make way', async () => {
  labStore.set({ ...usualLab, links: true });
  const silent = { pat: 0b1000_0000 };
  const links = (['harm', 'answer', 'duck', 'jump'] as const).map((type, i) => ({
    a: 1,
    b: i + 2,
    type,
  }));
  const nodes = [
    testNode(1),
    ...links.map(({ b }) => testNode(b, silent)),
    testNode(6, { ...silent, sing: 'lead' }),
  ];
  const { band, played, run } = testBand({
    nodes,
    links: [...links, { a: 1, b: 6, type: 'jump' }],
  });
  await togglePlay(band);
  run(1.8, 0.1);
  const heard = played
    .filter(({ isHeard, time }) => isHeard && time < 1.5)
    .map(({ id, time, midi }) => [id, time, midi]);
  expect(heard).toEqual([
    [1, 0.06, 60],
    [2, 0.06, 62],
    [3, 1.06, 60],
  ]);
  expect(band.nodes.get(4)?.duck).toEqual({ time: 0.06, length: 0.5 });
  run(0.5, 0.1);
  expect(band.song.get().nodes.at(4)?.pat).not.toBe(silent.pat);
  // The steps of a player are its song's.
  expect(band.song.get().nodes.at(5)?.pat).toBe(silent.pat);
});
