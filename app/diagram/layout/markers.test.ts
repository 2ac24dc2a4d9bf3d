import { expect, test } from 'vitest';

import { edgePath } from './edge-path';
import { markerLine } from './marker-geometry';
import { arrowHead, arrowInset, markerGaps } from './markers';
import { testRoute } from './test-route';

test('markers sit at the tips, in the direction of the edge', () => {
  const { ex, ey, edx, edy, sdx, sdy } = edgePath(testRoute([0, 0, 0, 40, 60, 0]));
  expect([ex, ey, edx, edy, sdx, sdy]).toEqual([40, 60, 0, 1, -0, -1]);
  expect(arrowHead('arrow_point', ex, ey, edx, edy, 'red')).toBe(
    '<path class="dravik-marker" d="M40,60L36.64,52L43.36,52Z" fill="red" stroke="none"/>',
  );
  expect(arrowHead('none', ex, ey, edx, edy, 'red')).toBe('');
});

test('turns markers with their edge', () => {
  const foot = [
    [0, -6],
    [10, 0],
    [0, 6],
  ] as const;
  expect(markerLine(50, 50, 1, 0, foot)).toBe('M50,44L40,50L50,56');
  expect(markerLine(50, 50, 0, -1, foot)).toBe('M44,50L50,60L56,50');
});

test('edges at one side of a node stay straight for the largest marker there', () => {
  const gaps = markerGaps();
  for (const kind of ['arrow_cross', 'arrow_circle', 'none']) gaps.add(3, 'top', kind);
  expect([gaps.of(3, 'top'), gaps.of(3, 'right'), gaps.of(3, undefined)]).toEqual([
    arrowInset('arrow_circle') + 6,
    0,
    0,
  ]);
});
