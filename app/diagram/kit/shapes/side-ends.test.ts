import { expect, it } from 'vitest';

import { newCompoundEdge, type Box } from '../../layout/records';
import { testRoute } from '../../layout/test-route';
import { endsBySide, spreadEnds } from './side-ends';

it('spreads the ends that meet on one side', () => {
  const boxes: Box[] = [
    { x: 100, y: 0, w: 80, h: 40 },
    { x: 50, y: 100, w: 40, h: 40 },
    { x: 150, y: 100, w: 40, h: 40 },
  ];
  const edge = (src: number, dst: number, route: readonly number[]) => ({
    ...newCompoundEdge(src, dst),
    route: testRoute(route),
  });
  const edges = [
    edge(0, 2, [100, 20, 0, 150, 80, 0]),
    edge(1, 0, [50, 80, 0, 100, 20, 0]),
    edge(0, 0, [100, 20, 0, 100, 20, 0]),
    edge(0, 1, []),
  ];
  const sides = endsBySide(edges, boxes);
  expect(sides.map(({ node, side, ends }) => [node, side, ends.map((end) => end.edge)])).toEqual([
    [0, 'bottom', [1, 0]],
    [2, 'top', [0]],
    [1, 'top', [1]],
  ]);
  for (const side of sides) spreadEnds(side, boxes[side.node] ?? { x: 0, y: 0, w: 0, h: 0 }, 10);
  expect(edges.slice(0, 2).map(({ route }) => route)).toEqual([
    testRoute([105, 20, 0, 150, 80, 0]),
    testRoute([50, 80, 0, 95, 20, 0]),
  ]);
});
