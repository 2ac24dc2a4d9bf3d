import { expect, it } from 'vitest';

import { roundedLine, shortenedLine } from './rounded-line';
import { segmentEntry } from './segment-entry';

const points = [
  { x: 0, y: 0 },
  { x: 40, y: 0 },
  { x: 40, y: 10 },
  { x: 90, y: 10 },
];

it('rounds corners as far as the pieces beside them allow', () => {
  expect(roundedLine(points, 8)).toBe('M0,0L35,0Q40,0 40,5L40,5Q40,10 45,10L90,10');
  expect(roundedLine(points, 0)).toBe('M0,0L40,0L40,10L90,10');
});

it('shortens lines, but keeps their direction', () => {
  expect(shortenedLine(points, 7, 99)).toEqual([
    { x: 7, y: 0 },
    { x: 40, y: 0 },
    { x: 40, y: 10 },
    { x: 41, y: 10 },
  ]);
});

it.each([
  [0, 10, 0.25],
  [0, 31, Infinity],
  [20, 20, 0],
])('finds where a line from (%i, %i) to (40, 10) enters a box', (x, y, entry) => {
  const from = { x, y };
  const to = { x: x + 40, y };
  expect(segmentEntry({ x: 25, y: 20, w: 30, h: 20 }, from, to)).toBe(entry);
});
