import { expect, test } from 'vitest';

import { boundsInRows } from './packing';
import { newCompoundEdge, newCompoundNode } from './records';
import { testRoute } from './test-route';

test('sets unconnected parts in the first row with room for them, in the middle of the drawing', () => {
  const nodes = [100, 200, 40, 40].map((w, at) => ({ ...newCompoundNode(w, 30), x: 300 * at }));
  const edge = { ...newCompoundEdge(2, 3), route: testRoute([620, 0, 1, 880, 0, 1]) };
  const place = (maxWidth: number) => {
    const { width } = boundsInRows(nodes, [edge], () => [], maxWidth, 10);
    return { width, places: nodes.map(({ x, y }) => [x, y]) };
  };
  const before = nodes.map(({ x }) => [x, 0]);
  expect(place(970)).toEqual({ width: 970, places: before });
  expect(place(320)).toEqual({
    width: 340,
    places: [
      [65, 15],
      [225, 15],
      [20, 55],
      [320, 55],
    ],
  });
  expect(edge.route).toEqual(testRoute([40, 55, 1, 300, 55, 1]));
});
