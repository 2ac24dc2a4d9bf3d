import { expect, test } from 'vitest';

import { groupVariants, pickVariants } from './talk-motion';

test('stronger lines show stronger grades of a face, and not the same twice', () => {
  const groups = groupVariants(['happy.3', 'sad', 'happy', 'happy.2']);
  expect([...groups]).toEqual([
    ['happy', ['happy', 'happy.2', 'happy.3']],
    ['sad', ['sad']],
  ]);
  const drawn = (strength: number, before = new Map<string, string>()) =>
    new Set(
      Array.from({ length: 50 }, () => pickVariants(groups, before, () => strength).get('happy')),
    );
  expect(drawn(1)).toEqual(new Set(['happy.2', 'happy.3']));
  expect(drawn(0.3)).toEqual(new Set(['happy', 'happy.2']));
  expect(drawn(1, new Map([['happy', 'happy.3']]))).toEqual(new Set(['happy.2']));
});
