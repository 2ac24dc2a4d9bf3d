import { expect, test } from 'vitest';

import { anchorOf, clampAnchor, cornerOf, readSpot, spotOf } from './placement';

const room = { width: 1_440, height: 900 };

test('figures that nobody has moved stand side by side from the right', () => {
  const corners = [0, 1].map((order) => cornerOf(anchorOf(null, order, room, 'full'), 'full'));
  expect(corners).toEqual([
    { x: 1_180, y: 446 },
    { x: 928, y: 446 },
  ]);
  // Windows are wider than the figures in them, and don't cover each other either.
  const centres = [0, 1].map((order) => anchorOf(null, order, room, 'full', 320).x);
  expect(centres).toEqual([1_260, 928]);
});

test('a spot holds in a smaller room, as far as the figure can still be taken', () => {
  const spot = spotOf({ x: 1_440, y: 450 }, room);
  expect(readSpot(JSON.stringify(spot))).toEqual({ x: 1, y: 0.5 });
  expect(anchorOf(spot, 0, { width: 720, height: 200 }, 'full')).toEqual({
    x: 660,
    y: expect.closeTo(151.9),
  });
  expect(clampAnchor({ x: -50, y: 5_000 }, room, 'bust')).toEqual({ x: 75, y: 900 });
  for (const saved of [null, '{', '[]', '{"x":1}', '{"x":null,"y":1}']) {
    expect(readSpot(saved)).toBeNull();
  }
});
