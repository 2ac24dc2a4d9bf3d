import { expect, test } from 'vitest';

import { clearCrossedGroupDirs, cutParentCycles } from './nesting';
import { newCompoundNode } from './records';

test.each([
  [
    [-1, 0, 1],
    [-1, 0, 1],
  ],
  [
    [1, 0],
    [-1, 0],
  ],
  [[0], [-1]],
  // The first hangs on a circle of the other three, which opens where it is met.
  [
    [2, 3, 1, 2, 9],
    [2, 3, -1, 2, 9],
  ],
])('opens the circles of %j', (parents, opened) => {
  const nodes = parents.map((parent) => ({ parent }));
  cutParentCycles(nodes);
  expect(nodes.map(({ parent }) => parent)).toEqual(opened);
});

test('a group follows the direction around it when an edge crosses its border', () => {
  const group = (parent = -1) =>
    Object.assign(newCompoundNode(0, 0, parent), { isGroup: true, dir: 'LR' as const });
  const nodes = [
    group(),
    group(0),
    group(),
    newCompoundNode(50, 30, 1),
    newCompoundNode(50, 30, 0),
  ];
  clearCrossedGroupDirs(nodes, [
    [3, 4],
    [3, -1],
  ]);
  expect(nodes.map(({ dir }) => dir)).toEqual(['LR', undefined, 'LR', undefined, undefined]);
});
