import { svgNum } from '../engine/svg-text';
import type { MarkedPath } from './records';
import { directionTo, type Point } from './route-points';

/** Where a radius is smaller, a corner stays sharp. */
const leastRadius = 0.5;

/**
 * Path data of a line whose corners are rounded with at most that radius, and less where the pieces beside them are short.
 * Corners may have any angle.
 */
export function roundedLine(points: readonly Point[], mostRadius: number): string {
  const at = ({ x, y }: Point) => `${svgNum(x)},${svgNum(y)}`;
  return points
    .map((point, index) => {
      const previous = points[index - 1];
      const next = points[index + 1];
      if (!previous) return `M${at(point)}`;
      const before = lengthOf(point, previous);
      const after = next ? lengthOf(point, next) : 0;
      const radius = Math.min(mostRadius, before / 2, after / 2);
      if (!next || radius < leastRadius) return `L${at(point)}`;
      const start = towards(point, previous, radius / before);
      return `L${at(start)}Q${at(point)} ${at(towards(point, next, radius / after))}`;
    })
    .join('');
}

/** The line with its ends pulled in to leave room for markers; something of the first and last piece stays. */
export function shortenedLine(
  points: readonly Point[],
  startInset: number,
  endInset: number,
): readonly Point[] {
  const line = [...points];
  pullFirst(line, startInset);
  pullFirst(line.reverse(), endInset);
  return line.reverse();
}

/** A rounded line that leaves room for markers at its ends. */
export function markedLine(
  points: readonly Point[],
  mostRadius: number,
  startInset: number,
  endInset: number,
): MarkedPath {
  const [start = nowhere, second = start] = points;
  const end = points.at(-1) ?? start;
  const out = directionTo(second, start);
  const inward = directionTo(points.at(-2) ?? end, end);
  return {
    d: roundedLine(shortenedLine(points, startInset, endInset), mostRadius),
    sx: start.x,
    sy: start.y,
    sdx: out.x,
    sdy: out.y,
    ex: end.x,
    ey: end.y,
    edx: inward.x,
    edy: inward.y,
  };
}

const nowhere: Point = { x: 0, y: 0 };

const leastPiece = 1;

function pullFirst(line: Point[], inset: number) {
  const [first, second] = line;
  if (!first || !second) return;
  const length = lengthOf(first, second);
  const pull = Math.min(inset, length - leastPiece);
  if (pull > 0) line[0] = towards(first, second, pull / length);
}

const lengthOf = (from: Point, to: Point) => Math.hypot(to.x - from.x, to.y - from.y);

const towards = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
});
