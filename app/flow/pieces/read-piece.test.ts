import { expect, test } from 'vitest';

import { barChord } from '../composing/bar-chords';
import { sampleSong } from '../composing/sample-songs';
import { memberAt } from '../harmony/weighted-choice';
import { dialStore } from '../song/device-choices';
import { emptySong, type SongState } from '../song/song-records';
import { musicMoods, openMood } from '../tables/music-moods';
import { cleanMoodName } from './older-pieces';
import { cleanDrumPattern } from './read-drums';
import { readPiece } from './read-piece';
import { snapshot } from './write-piece';

const copy = (value: unknown) => JSON.parse(JSON.stringify(value));
const read = (value: unknown) =>
  readPiece(copy(value), { M: emptySong.M, motif: false, dials: dialStore.get() });
const songOf = (fields: object): SongState => {
  const ready = read({ nodes: [], ...fields });
  if (!ready) throw new Error('No piece.');
  return ready.song;
};

test.each([...musicMoods, openMood])('a kept song of $name comes back as it was', (mood) => {
  const lab = { links: true, dust: true, expr: true, trip: true, ctrl: true, duet: true };
  for (const seed of ['abc123', 'k3v9qa', '7']) {
    const { song } = sampleSong(mood, seed, lab);
    const back = read(snapshot(song, 2));
    expect(back?.song).toEqual({
      ...song,
      progName: '',
      drumPat: { ...song.drumPat, parts: undefined },
    });
    expect(back?.reps).toBe(2);
  }
});

const node = (fields: object) => songOf({ nodes: [fields] }).nodes[0];
const link = (fields: object) =>
  songOf({ nodes: [{ id: 1 }, { id: 2 }], links: [{ a: 1, b: 2, type: 'sync', ...fields }] })
    .links[0];

test.each([
  [{ bpm: 300 }, { bpm: 200 }],
  [{ bpm: 206 }, { bpm: 206 }],
  [{ bpm: 'x' }, { bpm: 66, sway: 0, evo: 0.3, autoProg: true }],
  [{ auto: false }, { autoProg: false, autoKey: false }],
  [{ prog: [0, 9, 4], cols: ['7', 'c091^3', 'x'], hand: true }, { cols: ['7', 'c091^3', null] }],
  [
    { prog: [0, 1, 2, 3, 4, 5, 6, 0, 1], hand: true },
    { prog: [], hand: false },
  ],
  [{ prog: [0, 12] }, { prog: [] }],
  [
    { scale: 'm003', root: 14, inst: 'chip' },
    { scale: 'major', root: 11, inst: ['chip'] },
  ],
  [{ char: { pal: {}, swing8: 0.8 } }, { swing: 0.8, swingGrid: 8 }],
  [
    { fxOff: { reverb: true }, M: { vol: 2 } },
    { fxOff: [], M: { ...emptySong.M, vol: 1, tape: 0, hiss: 0 } },
  ],
])('a song is read from %j', (fields, expected) => expect(songOf(fields)).toMatchObject(expected));

test('nodes and links are read field by field', () => {
  expect(node({ inst: 'vox', buf: 100, fx: 'reso' })).toMatchObject({
    inst: 'bell',
    buf: 4,
    fx: 'reso',
  });
  expect(node({ inst: '<img src=x>', buf: -1, div: 0, x: 'a' })).toMatchObject({
    inst: 'glitch',
    buf: 95,
    div: 8,
    x: 0.5,
  });
  const ids = songOf({ nodes: [{ id: '<img>' }, { id: 7 }, { id: 7 }, { id: 1.5 }] }).nodes;
  expect(ids.map(({ id }) => id)).toEqual([8, 7, 9, 10]);
  expect(link({ p: 1, w: 0.5 })).toEqual({ a: 1, b: 2, type: 'sync', w: 0.5 });
  expect(link({ type: 'x' }) ?? link({ b: 3 }) ?? link({ b: 1 })).toBeUndefined();
});

test('whatever a field holds, a song that can be played comes of it', () => {
  const coast = memberAt(
    musicMoods,
    musicMoods.findIndex(({ name }) => name === 'Coast'),
  );
  const { song } = sampleSong(coast, 'abc123', { links: true });
  const piece = copy(snapshot({ ...song, nodes: song.nodes.slice(-2) }, 2));
  for (const { holder, key } of placesIn(piece)) {
    const right = holder[key];
    for (const wrong of [null, 'constructor', 1e300]) {
      holder[key] = wrong;
      const ready = read(piece);
      if (!ready) continue;
      expect(read(snapshot(ready.song, 1))?.song).toEqual(ready.song);
      for (const bar of ready.song.prog.keys()) {
        expect(barChord(ready.song, bar).pitches.length).toBeGreaterThan(1);
      }
    }
    holder[key] = right;
  }
});

interface Place {
  readonly holder: Record<string, unknown>;
  readonly key: string;
}

/** All fields, and the first entry of each list. */
function placesIn(value: unknown): readonly Place[] {
  if (typeof value !== 'object' || value === null) return [];
  const holder = value as Record<string, unknown>;
  const keys = Array.isArray(value) ? Object.keys(holder).slice(0, 1) : Object.keys(holder);
  return keys.flatMap((key) => [{ holder, key }, ...placesIn(holder[key])]);
}

test('players of pieces from before there were roles are found by instrument and place', () => {
  const at = (x: number, y: number, inst: string) => ({ x, y, inst, useMot: false });
  const nodes = [at(0.52, 0.17, 'sax'), at(0.34, 0.53, 'piano'), at(0.86, 0.84, 'drum')];
  const char = { name: '걷는 Rain', core: 'jazz', pal: {}, lead: 'sax', song: { acc: 'ballad' } };
  const song = songOf({ nodes, char, drums: true });
  expect(song.nodes.map(({ sing }) => sing)).toEqual(['lead', undefined, 'drums']);
  expect(song.char).toMatchObject({ name: 'Rain', style: 'jazz', song: { feel: 'lyric' } });
  expect(['Andante Rain', 'Andante', 'Garden', '걷는 건반'].map(cleanMoodName)).toEqual([
    ...['Rain', 'Andante', 'Tutti', 'Keys'],
  ]);
});

test.each([
  [{ kick: '1' }, null],
  [
    {
      kick: 1,
      snare: 2.9,
      rim: [1, 2, 3, 4, 5, 6, 7, 8, 9],
      shAcc: [2, 1, 1, -1],
      fill: true,
      soft: 5,
    },
    { kick: 1, snare: 2, hat: 0, ghost: 0, clap: 0, acc8: [1.5, 1, 1, 0], soft: 2 },
  ],
  [
    { kick: 0, thin: ['rim', 'foo'], turn: { kick: 3.7, foo: 1, rim: null }, alt: { foo: 1 } },
    { kick: 0, snare: 0, hat: 0, ghost: 0, clap: 0, turn: { kick: 3, rim: null } },
  ],
])('a drum pattern is read from %j', (value, expected) =>
  expect(cleanDrumPattern(value)).toEqual(expected),
);

test.each([null, 5, 'x', [], {}, { nodes: {} }])('%j is no piece', (value) =>
  expect(read(value)).toBeNull(),
);
