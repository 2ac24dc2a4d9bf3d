import { expect, test } from 'vitest';

import { makeMotifs } from '../composing/motifs';
import { changeNode } from '../song/song-records';
import { nextChord } from './chord-track';
import { chooseSection } from './sections';
import { setMacro } from './song-form';
import { testBand, testNode } from './test-band';

test('the form leads through its parts, and home again after the other key', () => {
  const nodes = [1, 2, 3, 4].map((id) => testNode(id, { useMot: true }));
  const { band } = testBand({ nodes, chord: true, layers: true, motif: true, autoParts: false });
  band.song.set((song) => ({ ...song, motifs: makeMotifs(band.draws, {}) }));
  setMacro(band, 'form');
  const phrases: string[] = [];
  const patterns: string[] = [];
  for (let bar = 0; bar < 44; bar += 1) {
    if (bar % 4 === 0) chooseSection(band);
    nextChord(band, bar * 2);
    if (bar % 4 > 0) continue;
    const song = band.song.get();
    phrases.push(
      [band.form.part, band.section.name, band.section.resting.size, song.scale].join(' '),
    );
    patterns.push(song.nodes.map(({ len, pat }) => `${len}:${pat}`).join(' '));
  }
  expect(phrases).toEqual([
    'intro thin 2 major',
    'intro thin 2 major',
    'A build 1 major',
    'A full 0 major',
    'A full 0 major',
    'B full 0 minor',
    'B full 0 minor',
    'brk brk 2 minor',
    'A2 full 0 major',
    'A2 full 0 major',
    'outro thin 2 major',
  ]);
  expect(patterns[5]).not.toBe(patterns[4]);
  expect(patterns[8]).toBe(patterns[4]);
  expect(band.song.get().root).toBe(0);
});

test('what players play and what somebody changed in part B stays when part A returns', () => {
  const nodes = [testNode(1, { useMot: true }), testNode(2), testNode(3, { sing: 'lead' })];
  const { band } = testBand({ nodes, layers: true, motif: true });
  band.song.set((song) => ({ ...song, motifs: makeMotifs(band.draws, {}) }));
  setMacro(band, 'form');
  const untilPart = (part: string) => {
    while (band.form.part !== part) chooseSection(band);
  };
  untilPart('B');
  const changed = { len: 16, pat: 0b101 };
  for (const id of [1, 2, 3]) band.song.set((song) => changeNode(song, id, changed));
  untilPart('A2');
  expect(band.song.get().nodes).toMatchObject([changed, changed, changed]);
});
