import { expect, test } from 'vitest';

import type { NodeRecord } from '../song/song-records';
import { soundName } from './sound-name';
import { testBand, testNode } from './test-band';

test.each<[Partial<NodeRecord>, string]>([
  [{ duty: 0.125 }, '네모 12.5% C4'],
  [{ inst: 'piano', y: 0 }, '피아노 G5'],
  [{ inst: 'saw', arp: true }, '슈퍼소우 코드 C4'],
  [{ inst: 'drum', y: 1 }, '북 큰북'],
  [{ sing: 'drums' }, '드럼 / 백비트'],
  [{ sing: 'bass' }, '반주 베이스 / 피아노'],
  [{ sing: 'lead', inst: 'flute' }, '멜로디 / 플루트'],
])('%o sounds like "%s"', (fields, name) => {
  expect(soundName(testBand().band, testNode(1, fields))).toBe(name);
});

test('a grain is named by its kind and number', () => {
  const { band } = testBand({ seed: 'abc123' });
  expect(soundName(band, testNode(1, { inst: 'glitch', buf: 7 }))).toMatch(/^\S+ 07$/);
  expect(soundName(band, testNode(1, { inst: 'flow', buf: 7 }))).toMatch(/^물결 \S+ 07$/);
});
