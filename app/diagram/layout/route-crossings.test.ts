import { expect, test } from 'vitest';

import { newCompoundEdge, newCompoundNode } from './records';
import type { CompoundEdge } from './records';
import { countRouteCrossings } from './route-crossings';
import { testRoute } from './test-route';

const corners = [
  [0, 0],
  [200, 0],
  [0, 200],
  [200, 200],
] as const;
const nodes = corners.map(([x, y]) => ({ ...newCompoundNode(40, 20), x, y }));

const edge = (src: number, dst: number, route: readonly number[]): CompoundEdge => ({
  ...newCompoundEdge(src, dst),
  route: testRoute(route),
});

const falling = edge(0, 3, [0, 10, 0, 200, 190, 0]);
const rising = edge(1, 2, [200, 10, 0, 0, 190, 0]);

const long = edge(0, 3, [0, 10, 0, 200, 110, 0]);
const short = edge(1, 2, [50, 40, 0, 150, 55, 0]);

test.each<[string, CompoundEdge[], { tracks?: boolean; straight?: boolean }, number]>([
  ['two diagonals', [falling, rising], {}, 1],
  ['two straight diagonals', [falling, rising], { straight: true }, 1],
  [
    'edges from one node that part at once',
    [edge(0, 2, [5, 10, 0, 0, 190, 0]), edge(0, 3, [0, 10, 0, 200, 190, 0])],
    {},
    0,
  ],
  [
    'edges on one line',
    [edge(0, 2, [0, 10, 0, 0, 190, 0]), edge(1, 3, [0, 50, 0, 0, 120, 0])],
    {},
    0,
  ],
  ['lines that run through each other', [long, short], { straight: true }, 1],
  ['the same as steps, which pass each other', [long, short], { tracks: true }, 0],
  ['an edge without a line', [edge(0, 0, []), falling], {}, 0],
])('%s', (_, edges, curves, crossings) => {
  expect(countRouteCrossings(nodes, edges, curves)).toBe(crossings);
});
