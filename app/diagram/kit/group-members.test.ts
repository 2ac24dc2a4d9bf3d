import { expect, it } from 'vitest';

import { claimMembers, cutParentCycles } from './group-members';

it('gives every id to the first group that closes around it', () => {
  const claimed = new Set<string>();
  const inner = [{ direction: 'LR' }, ['a', 'b', 'a'], ' ', 'inner', { direction: 'TB' }];
  expect(claimMembers('inner', inner, claimed)).toEqual({ members: ['a', 'b'], direction: 'TB' });
  expect(claimMembers('outer', ['a', 'inner', '__proto__'], claimed)).toEqual({
    members: ['inner', '__proto__'],
    direction: undefined,
  });
});

it.each([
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
