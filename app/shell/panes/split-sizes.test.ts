import { expect, test } from 'vitest';

import { shiftedSizes } from './split-sizes';

test.each([
  ['moves room from one neighbour to the other', [400, 400, 400], 1, 100, [1.25, 0.75, 1]],
  ['keeps the first neighbour usable', [300, 300], 1, -1000, [0.4, 1.6]],
  ['keeps the second neighbour usable', [300, 300, 600], 2, 1000, [0.75, 1.95, 0.3]],
  ['stands still where there is no room to give', [100, 100], 1, 50, [1, 1]],
])('a handle %s', (_, lengths, index, travel, sizes) => {
  expect(shiftedSizes(lengths, index, travel)).toEqual(sizes);
});
