import { expect, test } from 'vitest';

import { boundsFrom, drawnBox, fitModel } from './live2d-fitting';

const canvas = { width: 674, height: 564 };
const margins = { side: 217, top: 130 };

test('the whole model stands on the ground, and a bust shows its head', () => {
  const bounds = { x: 100, y: 50, width: 400, height: 1_000 };
  const full = fitModel(bounds, canvas, margins, 'full');
  // 240 × 434 are left between the margins.
  expect(full.scale).toBeCloseTo(0.434 * 0.96);
  expect(full.y + full.scale * 1_050).toBeCloseTo(564);
  expect(full.x + full.scale * 300).toBeCloseTo(337);
  const bust = fitModel(bounds, canvas, margins, 'bust');
  expect(bust.scale).toBeCloseTo(240 / 420);
});

test('what was drawn is measured in the model again, with some air', () => {
  const size = { width: 10, height: 10 };
  const pixels = new Uint8Array(400);
  // Rows come from below: this is three high, from the second row above the ground.
  for (const row of [2, 3, 4]) for (const x of [4, 5]) pixels[4 * (10 * row + x) + 3] = 255;
  const box = drawnBox(pixels, size);
  expect(box).toEqual({ x: 4, y: 5, width: 2, height: 3 });
  expect(drawnBox(new Uint8Array(400), size)).toBeNull();
  expect(
    boundsFrom({ x: 40, y: 20, width: 100, height: 200 }, { scale: 0.5, x: 10, y: 0 }, 2),
  ).toEqual({ x: 20 - 3, y: 20 - 6, width: 106, height: 206 });
});
