import { expect, it } from 'vitest';

import { separateLanes, type LaneLine } from './shared-lanes';

/** A line from one height at the left to another at the right, which turns at x = 50. */
const step = (from: string, top: number, to: string, bottom: number): LaneLine => ({
  points: [
    { x: 0, y: top },
    { x: 50, y: top },
    { x: 50, y: bottom },
    { x: 100, y: bottom },
  ],
  ends: [
    { port: from, isLoose: true },
    { port: to, isLoose: true },
  ],
  breadth: 8,
});

/** Where the lines turn, and at which height they end. */
const turns = (lines: readonly LaneLine[], room?: number) =>
  separateLanes(lines, room).map(({ points }) => [points[1]?.x, points[3]?.y]);

it.each<[string, readonly LaneLine[], readonly (readonly number[])[]]>([
  [
    'of one end share a lane',
    [step('a', 0, 'b', 20), step('a', 0, 'c', 40)],
    [
      [50, 20],
      [50, 40],
    ],
  ],
  [
    'far from each other, too',
    [step('a', 0, 'b', 20), step('c', 30, 'd', 50)],
    [
      [50, 20],
      [50, 50],
    ],
  ],
  // In this order they don't cross.
  [
    'of different ends do not',
    [step('a', 0, 'b', 40), step('c', 20, 'd', 60)],
    [
      [54, 40],
      [46, 60],
    ],
  ],
  // "a" leads to the row of "b", "b" to that of "a": one of them ends a bit aside.
  [
    'that change places stay apart',
    [step('a', 0, 'd', 40), step('b', 40, 'c', 0)],
    [
      [46, 34],
      [54, 0],
    ],
  ],
])('lines %s', (_, lines, expected) => {
  expect(turns(lines)).toEqual(expected);
});

it('keeps lanes within their room', () => {
  const lines = ['a', 'b', 'c'].map((id) => step(id, 0, `${id}2`, 40));
  expect(turns(lines, 10).map(([x]) => x)).toEqual(expect.arrayContaining([45, 50, 55]));
});
