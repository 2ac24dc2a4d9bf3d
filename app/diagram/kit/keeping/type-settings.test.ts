import { expect, it } from 'vitest';

import { aboveZero, numberMovedInto, numberUpTo, numberWithin } from './type-settings';

it.each([
  [50, 50, 50, 50],
  [0, 7, 7, 10],
  [5, 7, 7, 10],
  [5000, 7, 100, 100],
  [Infinity, 7, 100, 7],
  [NaN, 7, 7, 7],
  ['50', 7, 7, 7],
  [undefined, 7, 7, 7],
])('reads the setting %s by each of the three rules', (value, within, upTo, movedInto) => {
  expect(numberWithin(value, 7, 10, 100)).toBe(within);
  expect(numberUpTo(value, 7, 10, 100)).toBe(upTo);
  expect(numberMovedInto(value, 7, 10, 100)).toBe(movedInto);
});

it('tells the least number above 0 from 0', () => {
  expect(numberUpTo(0, 40, aboveZero, 100)).toBe(40);
  expect(numberUpTo(0.001, 40, aboveZero, 100)).toBe(0.001);
});
