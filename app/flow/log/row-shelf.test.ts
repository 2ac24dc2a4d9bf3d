import { expect, test } from 'vitest';

import { RowShelf } from './row-shelf';

test('hours of music stay within the last 240,000 rows', () => {
  const shelf = new RowShelf();
  // Three hours at 30 notes a second.
  const count = 3 * 3600 * 30;
  for (let i = 0; i < count; i += 1) shelf.add(['v', i / 30, i, 1, 0.5, 0, 0, 3]);
  expect(shelf.size).toBeLessThanOrEqual(240_000);
  expect(shelf.size).toBeGreaterThan(200_000 - 1);
  expect(shelf.start).toBe((count - shelf.size) / 30);
  expect(shelf.between(shelf.start - 100, shelf.start + 0.05)).toHaveLength(2);
  expect(shelf.between(10_799.95, Infinity)).toEqual([
    ['v', (count - 1) / 30, count - 1, 1, 0.5, 0, 0, 3],
  ]);
});

test('what was planned and not played is taken back, wherever it lies', () => {
  const shelf = new RowShelf();
  for (let i = 0; i < 40_001; i += 1) shelf.add(['fstop', i / 1000, 7]);
  shelf.add(['drn', 38, 55, 2]);
  shelf.add(['v', 39, 1, 1, 1, 0, 0.1, 2, 0.01, 0.03]);
  shelf.takeBackAfter(38.5);
  expect(shelf.size).toBe(38_502);
  expect(shelf.latest(9)).toBe(38.5);
  shelf.add(['frz', 38.6, 1, 2, 3, 4]);
  expect(shelf.between(38.5, 99)).toEqual([
    ['fstop', 38.5, 7],
    ['frz', 38.6, 1, 2, 3, 4],
  ]);
});
