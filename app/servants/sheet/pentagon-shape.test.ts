import { expect, test } from 'vitest';

import { axisNear, levelNear, pointAt, polygonPoints, radiusOf } from './pentagon-shape';

test('a corner is found again by its place', () => {
  for (const axis of [0, 1, 2, 3, 4]) {
    for (const level of [-2, -1, 0, 1, 2]) {
      const corner = pointAt(axis, radiusOf(level));
      expect([axisNear(corner), levelNear(corner, axis)]).toEqual([axis, level]);
    }
  }
  expect(polygonPoints([1, 1, -1, 0, 2])).toBe(
    '0.0,-67.2 63.9,-20.8 19.7,27.2 -29.6,40.8 -79.9,-26.0',
  );
});

test('a corner dragged too far stays at its end', () => {
  expect(levelNear({ x: 30, y: -200 }, 0)).toBe(2);
  expect(levelNear({ x: 0, y: 60 }, 0)).toBe(-2);
});
