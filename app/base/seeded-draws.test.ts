import { expect, test } from 'vitest';

import { fnv1a, mulberry32 } from './seeded-draws';

test('seeds and texts give the published numbers', () => {
  expect(['', 'a', '🎈'].map((text) => fnv1a(text))).toEqual([
    2_166_136_261,
    3_826_002_220,
    fnv1a('\ud83c'),
  ]);
  const draw = mulberry32(1);
  expect([draw(), draw()].map((share) => Math.floor(share * 2 ** 32))).toEqual([
    2_693_262_067, 11_749_833,
  ]);
});
