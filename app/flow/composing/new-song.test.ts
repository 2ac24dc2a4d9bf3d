import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { dialStore, labStore, type LabFlags, type StylePick } from '../song/device-choices';
import { makeDraws } from '../song/song-draws';
import { emptySong, type SongState } from '../song/song-records';
import { allEffects } from '../tables/effect-names';
import { mostOfInstrument } from '../tables/instrument-names';
import { musicMoods, openMood } from '../tables/music-moods';
import { followLines, setLine } from './line-nodes';
import { makeSong } from './new-song';

const allOn: LabFlags = {
  ...labStore.get(),
  links: true,
  dust: true,
  trip: true,
  quirk: true,
  expr: true,
  depth: true,
  ctrl: true,
};

const make = (seed: string, pick: StylePick, before = emptySong, dials = dialStore.get()) =>
  makeSong(before, seed, makeDraws(seed), { lab: allOn, dials, pick });

const rain: StylePick = { style: 'dream', mood: 'Rain', count: 12 };

// Whatever a song draws beside its number would be another song tomorrow.
beforeEach(() => {
  vi.spyOn(Math, 'random').mockImplementation(() => {
    throw new Error('Not a draw of the song.');
  });
});
afterEach(() => vi.restoreAllMocks());

it('makes the same song of the same number, whatever was before', () => {
  const song = make('abc123', rain);
  expect(make('abc123', rain, make('other', { ...rain, mood: 'Deep' }))).toEqual(song);
  expect(make('abc124', rain).nodes).not.toEqual(song.nodes);
});

describe.each([...musicMoods, openMood])('$name', ({ name, style }) => {
  const songs = Array.from({ length: 40 }, (_, number) =>
    make(`${name}${number}`, { style, mood: name, count: 3 + (number % 22) }),
  );

  it('makes boards that can be played', () => {
    for (const song of songs) expect(faultsOf(song)).toEqual([]);
  });

  it('leaves every node of a board with room in sight', () => {
    for (const { nodes } of songs.filter((song) => song.nodes.length <= 16)) {
      const covered = nodes.filter((node, at) =>
        nodes.slice(at + 1).some(({ x, y }) => Math.hypot(x - node.x, 0.9 * (y - node.y)) < 0.03),
      );
      expect(covered).toEqual([]);
    }
  });

  it('uses all that it may use', () => {
    const fields = new Set(
      songs.flatMap(({ nodes }) => nodes.flatMap((node) => Object.keys(node))),
    );
    expect([...fields]).toEqual(expect.arrayContaining(['fx2', 'dyn', 'art', 'part', 'depth']));
  });
});

function faultsOf(song: SongState): string[] {
  const faults: string[] = [];
  const check = (isRight: boolean, text: string) => {
    if (!isRight) faults.push(text);
  };
  const ids = song.nodes.map(({ id }) => id);
  check(new Set(ids).size === ids.length && ids.every((id) => id < song.nid), 'ids');
  for (const { id, x, y, len, pat, div, buf, vol, fx, fx2, inst } of song.nodes) {
    const node = `${id} ${inst}`;
    check(x > 0 && x < 1 && y > 0 && y < 1, `${node}: place ${x} ${y}`);
    check(pat > 0 && pat < 2 ** len, `${node}: pattern ${pat} of ${len}`);
    check([2, 4, 6, 8, 12, 16, 24, 32].includes(div), `${node}: division ${div}`);
    check(Number.isInteger(buf) && buf >= 0 && buf < 96, `${node}: grain ${buf}`);
    check(vol > 0 && vol <= 1, `${node}: volume ${vol}`);
    check(allEffects.includes(fx) && fx2 !== 'none', `${node}: effects ${fx} ${fx2}`);
  }
  for (const { a, b, p = 1 } of song.links) {
    check(a !== b && ids.includes(a) && ids.includes(b) && p > 0 && p <= 1, `link ${a} ${b}`);
  }
  for (const inst in mostOfInstrument) {
    const count = song.nodes.filter((node) => node.inst === inst && !node.sing).length;
    check(count <= (mostOfInstrument[inst] ?? 0), `${count} of ${inst}`);
  }
  return faults;
}

it('keeps what the dials hold fast', () => {
  const before = { ...make('one', rain), prog: [0, 3], cols: [null, '7'], progName: 'mine' };
  const dials = { key: 'fix', nodes: 'fix', parts: 'fix', prog: 'fix', bpm: 'fix' } as const;
  const after = make('two', { ...rain, mood: 'Dawn' }, before, {
    ...dialStore.get(),
    ...dials,
  });
  expect(after).toMatchObject({
    root: before.root,
    nodes: before.nodes,
    prog: [0, 3],
    progName: 'mine',
    bpm: before.bpm,
    autoProg: false,
  });
  expect(after.char?.name).toBe('Dawn');
});

it('shows the drums on their node until somebody changes its steps', () => {
  const draws = makeDraws('line');
  const drumPat = { kick: 0b1, snare: 0b1_0000, hat: 0, ghost: 0, clap: 0, rim: [0b100] };
  const song = setLine({ ...emptySong, drumPat }, 'drums', true, draws);
  expect(song).toMatchObject({ drums: true, nodes: [{ sing: 'drums', pat: 0b1_0101, len: 16 }] });
  expect(followLines(song)).toBe(song);

  const [node] = song.nodes;
  if (!node) throw new Error('No node.');
  const edited = { ...song, nodes: [{ ...node, pat: 0b1 }], meter: '3/4' } as const;
  expect(followLines(edited)).toBe(edited);
  expect(followLines({ ...song, meter: '3/4' }).nodes[0]).toMatchObject({ len: 12, pat: 0b1_0101 });
  expect(setLine(song, 'drums', false, draws)).toMatchObject({ drums: false, nodes: [] });
});
