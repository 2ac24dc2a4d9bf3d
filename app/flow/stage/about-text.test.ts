import { expect, test } from 'vitest';

import { emptySong, type NodeRecord } from '../song/song-records';
import type { InstrumentId } from '../tables/instrument-names';
import { aboutText } from './about-text';

const node = (inst: InstrumentId, mute = false): NodeRecord => ({
  id: 1,
  x: 0.5,
  y: 0.5,
  inst,
  mute,
  buf: 0,
  duty: 0.25,
  div: 8,
  fx: 'none',
  vol: 0.7,
  rev: false,
  len: 4,
  pat: 1,
  free: { len: 4, pat: 1 },
  mot: null,
  useMot: false,
  arp: false,
  layer: 0,
});

test('says key, tempo and what is heard most', () => {
  const nodes = [
    node('flute'),
    node('piano'),
    node('piano'),
    node('vibes', true),
    node('bell'),
    node('harp'),
    // Devices make no sound of their own.
    ...[1, 2, 3].map(() => ({ ...node('glitch'), part: 'echo' as const })),
  ];
  const song = { ...emptySong, bpm: 96, root: 9, scale: 'dorian', drums: true, nodes };
  expect(aboutText(song, 'build')).toBe(
    'A Dorian, 걷는 빠르기(♩96), 피아노, 플루트, 벨, 피아노 베이스, 드럼, 지금은 늘리기',
  );
  expect(aboutText({ ...emptySong, chord: false, layers: false }, 'full')).toBe(
    'C Major Pentatonic, 느리게(♩66)',
  );
});
