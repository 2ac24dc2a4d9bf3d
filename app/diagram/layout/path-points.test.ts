import { expect, test } from 'vitest';

import { flattenPath, pathTokens } from './path-points';

test('arcs are read as points on their circle', () => {
  const points = flattenPath(pathTokens('M10,0A10,10 0 0 1 0,10')).flat();
  expect(points).toHaveLength(9);
  for (const { x, y } of points) expect(Math.hypot(x, y)).toBeCloseTo(10);
  expect(points.at(-1)?.y).toBeCloseTo(10);
});
