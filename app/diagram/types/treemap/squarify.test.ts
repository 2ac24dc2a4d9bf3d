import { expect, it } from 'vitest';

import { squarify } from './squarify';

it('cuts the published example', () => {
  const tiles = squarify([6, 6, 4, 3, 2, 2, 1], { x: 0, y: 0, w: 600, h: 400 }, 0);
  const areas = tiles.map(({ w, h }) => Math.round((w * h) / 10_000));
  expect(areas).toEqual([6, 6, 4, 3, 2, 2, 1]);
  expect(tiles.slice(0, 2)).toEqual([
    { x: 0, y: 0, w: 300, h: 200 },
    { x: 0, y: 200, w: 300, h: 200 },
  ]);
});

it('parts neighbours, also those that have next to nothing', () => {
  const tiles = squarify([1e20, 5, 5, 1], { x: 0, y: 0, w: 100, h: 50 }, 4);
  expect(tiles[0]).toEqual({ x: 2, y: 2, w: 96, h: 46 });
  expect(tiles.every(({ x, y, w, h }) => x >= 0 && y >= 0 && w >= 0 && h >= 0)).toBe(true);
  const [left, right] = squarify([1, 1], { x: 0, y: 0, w: 100, h: 50 }, 4);
  expect((right?.x ?? 0) - (left?.x ?? 0) - (left?.w ?? 0)).toBe(4);
});
