import { expect, it } from 'vitest';

import { indexRouteXs, placeGroupTitle, titleHitsEdge } from './group-titles';

const box = { x: 100, y: 100, w: 200, h: 100 };

// A title 40 wide stands at 34 (left), 100 (middle) or 166 (right), else beside an edge.
it.each([
  [[], 34, false],
  [[0, 200], 34, false],
  [[57], 100, false],
  [[57, 110], 166, false],
  [[57, 110, 160], 31, false],
  [[40, 100, 140], 166, false],
  [[34, 110, 166], 60, false],
  [[10, 40, 70, 100, 130, 160, 190], 34, true],
])('with edges at %j puts the title at %i', (xs, place, isHit) => {
  const xsByY = new Map();
  indexRouteXs(
    xsByY,
    xs.flatMap((x) => [50.3, 80].map((y) => ({ x, y }))),
  );
  expect(placeGroupTitle(box, 40, xsByY, 20)).toBe(place);
  expect(titleHitsEdge(box, 40, place, xsByY)).toBe(isHit);
});
