import { expect, test } from 'vitest';

import { edgePath } from './edge-path';
import { pathTokens } from './path-points';
import { testRoute } from './test-route';

test.each<[string, number[], string | undefined, number, string]>([
  ['a line along the flow', [10, 0, 0, 10, 50, 0], undefined, 7, 'M10,0L10,43'],
  ['a curve', [0, 0, 0, 40, 60, 0], undefined, 0, 'M0,0C0,30 40,30 40,60'],
  ['a curve across', [0, 0, 1, 60, 40, 1], undefined, 0, 'M0,0C30,0 30,40 60,40'],
  ['a curve before an arrow', [0, 0, 0, 40, 67, 0], undefined, 7, 'M0,0C0,27 40,27 40,54L40,60'],
  ['a straight line', [0, 0, 0, 30, 40, 0], 'linear', 5, 'M0,0L27,36'],
  ['points on one line', [0, 0, 0, 0, 20, 0, 0, 50, 0], undefined, 0, 'M0,0L0,50'],
  ['a step', [0, 0, 0, 40, 60, 0], 'step', 0, 'M0,0L0,18Q0,30 12,30L28,30Q40,30 40,42L40,60'],
  ['a step at once', [0, 0, 0, 40, 60, 0], 'stepBefore', 0, 'M0,0L28,0Q40,0 40,12L40,60'],
  ['a step at last', [0, 0, 0, 40, 60, 0], 'stepAfter', 0, 'M0,0L0,48Q0,60 12,60L40,60'],
  ['one point', [5, 5, 0], undefined, 0, ''],
])('draws %s', (_, route, curve, endInset, d) => {
  const path = edgePath(testRoute(route), curve, 0, endInset);
  expect(path.d).toBe(d);
  expect(path.tokens).toEqual(pathTokens(d));
});
