import { expect, it } from 'vitest';

import { claimMembers } from './group-members';

it('gives every id to the first group that closes around it', () => {
  const claimed = new Set<string>();
  const inner = [{ direction: 'LR' }, ['a', 'b', 'a'], ' ', 'inner', { direction: 'TB' }];
  expect(claimMembers('inner', inner, claimed)).toEqual({ members: ['a', 'b'], direction: 'TB' });
  expect(claimMembers('outer', ['a', 'inner', '__proto__'], claimed)).toEqual({
    members: ['inner', '__proto__'],
    direction: undefined,
  });
});
