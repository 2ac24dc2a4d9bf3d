import { expect, test } from 'vitest';

import { moveSlot } from './move-slot';

const slots = ['book', 'calendar', 'sep:1', 'scroll'].map((id) => ({ id, on: true }));

test.each([
  ['scroll', 'book', false, 'scroll book calendar sep:1'],
  ['book', 'sep:1', true, 'calendar sep:1 book scroll'],
  ['book', 'calendar', false, 'book calendar sep:1 scroll'],
  ['book', 'web', true, 'book calendar sep:1 scroll'],
  ['book', 'book', true, 'book calendar sep:1 scroll'],
  ['web', 'book', true, 'book calendar sep:1 scroll'],
])('%s beside %s (after: %s)', (id, beside, after, expected) => {
  const moved = moveSlot(slots, id, beside, after).map((slot) => slot.id);
  expect(moved.join(' ')).toBe(expected);
});
