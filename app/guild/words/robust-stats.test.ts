import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import { inZUnits, robustStats } from './robust-stats';

test('the middle of scores needs five, and a stray one does not move it', () => {
  expect(robustStats([0.1, 0.2, 0.3, 0.4, Number.NaN])).toBeNull();
  expect(robustStats([0.5, 0.5, 0.5, 0.5, 9])).toEqual({ median: 0.5, sd: 0.0133 });
  expect(inZUnits(0.045)).toBeCloseTo(3.3835, 4);
});

test('the middle is found among many, few and equal ones', () => {
  const random = mulberry32(5);
  for (let count = 5; count < 60; count++) {
    const scores = Array.from({ length: count }, () => Math.floor(random() * 20));
    const sorted = scores.toSorted((a, b) => a - b);
    expect(robustStats(scores)?.median).toBe(sorted[Math.floor(count / 2)]);
  }
});
