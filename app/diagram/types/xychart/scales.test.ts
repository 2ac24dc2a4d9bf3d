import { expect, it } from 'vitest';

import { ticksIn, valueRange, widenToTicks } from './scales';
import { parseXyChart } from './parser';

const spacing = 10;

it.each([
  ['bar [3, 7, 5]', 7, [0, 1, 2, 3, 4, 5, 6, 7]],
  ['bar [3, 7, 5]', 2, [0, 5, 10]],
  ['line [4, 4]', 4, [2, 3, 4, 5, 6]],
  ['line [0]', 5, [0, 0.2, 0.4, 0.6, 0.8, 1]],
  ['line [0.1, 0.3]', 2, [0.1, 0.2, 0.3]],
  ['bar [-5, 5]', 2, [-5, 0, 5]],
])('begins and ends the values of %s at ticks', (plot, steps, ticks) => {
  const range = valueRange(parseXyChart(`xychart\n${plot}`, undefined));
  expect(widenToTicks(range, steps * spacing, spacing).ticks).toEqual(ticks);
});

it('leaves the range that an author gives as it is, turned round or not', () => {
  expect(ticksIn({ from: 100, to: 0 }, 40, spacing)).toEqual([0, 20, 40, 60, 80, 100]);
  expect(ticksIn({ from: 3, to: 21 }, 40, spacing)).toEqual([5, 10, 15, 20]);
});

it('reckons with the largest and the smallest numbers', () => {
  const ticksOf = (value: string) =>
    widenToTicks(valueRange(parseXyChart(`xychart\nline [${value}]`, undefined)), 20, spacing)
      .ticks;
  expect(ticksOf(`1${'0'.repeat(305)}`)).toEqual([5e299, 1e300, 1.5e300]);
  expect(ticksOf(`0.${'0'.repeat(320)}1`)).toEqual([0, 0.5, 1]);
});
