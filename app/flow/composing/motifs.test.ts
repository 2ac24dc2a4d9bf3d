import { expect, it } from 'vitest';

import { makeDraws } from '../song/song-draws';
import { addNode, emptySong, type SongState } from '../song/song-records';
import { drumStyleNames } from '../tables/drum-names';
import { drumsFor } from './drum-patterns';
import { growMotif, makeMotifs, motifVariant, swapMotifs } from './motifs';
import { newNode } from './new-node';
import { spreadSteps } from './step-masks';
import { syncopation } from './syncopation';
import { namesIn } from './table-names';

it.each([
  [16, 4, 0, 0b1_0001_0001_0001],
  [5, 2, 0, 0b0_1001],
  [8, 3, 1, 0b1001_0010],
])('spreads over %i steps %i onsets, turned by %i', (len, hits, rotation, mask) => {
  expect(spreadSteps(len, hits, rotation)).toBe(mask);
});

it.each([
  ['on each beat', 0x11_11, 0],
  ['just before the beat', 0x88_88, 11],
  ['silence', 0, 0],
])('counts what leans against the beat: %s', (_, mask, score) => {
  expect(syncopation(mask)).toBe(score);
});

it('changes motifs without losing their onsets', () => {
  const draws = makeDraws('motifs');
  for (let times = 0; times < 300; times += 1) {
    const motifs = makeMotifs(draws, { dens: draws.random(), style: 'dream' });
    const variants = Array.from({ length: 8 }, () => motifVariant(motifs, draws));
    for (const { len, pat } of [...motifs, ...variants]) {
      expect(len).toBeLessThanOrEqual(16);
      expect(pat > 0 && pat < 2 ** len).toBe(true);
    }
  }
});

it('gives nodes their own patterns back, and what they last played with motifs', () => {
  const draws = makeDraws('swap');
  let song: SongState = emptySong;
  while (song.nodes.length < 8) song = addNode(song, newNode(song, draws, 0.5, 0.5));
  const patterns = (of: SongState) => of.nodes.map(({ len, pat }) => ({ len, pat }));

  const withMotifs = growMotif(swapMotifs({ ...song, motif: true }, draws), draws);
  expect(patterns(withMotifs)).not.toEqual(patterns(song));
  const without = swapMotifs({ ...withMotifs, motif: false }, draws);
  expect(patterns(without)).toEqual(patterns(song));
  expect(patterns(swapMotifs({ ...without, motif: true }, draws))).toEqual(patterns(withMotifs));
});

it('has drums for every style', () => {
  const draws = makeDraws('drums');
  const song = { ...emptySong, motifs: makeMotifs(draws, {}) };
  for (const style of namesIn(drumStyleNames)) {
    const patterns = Array.from({ length: 40 }, () => drumsFor(song, style, draws));
    for (const { kick, snare, hat, ghost, clap, ride = 0, brush = 0, shake = 0, rim } of patterns) {
      const lanes = [kick, snare, hat, ghost, clap, ride, brush, shake, ...(rim ?? [])];
      const bar = lanes.reduce((steps, lane) => steps | lane, 0);
      expect(bar > 0 && bar < 2 ** 16, style).toBe(true);
    }
    expect(new Set(patterns.map((pattern) => JSON.stringify(pattern))).size, style).toBeGreaterThan(
      style === 'brush' || style === 'motif' ? 0 : 1,
    );
  }
});
