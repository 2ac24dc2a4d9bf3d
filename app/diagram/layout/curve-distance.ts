import { curveFactor, curveShares } from './edge-path';
import type { Jog } from './jogs';
import type { Point } from './route-points';

const pieces = 16;
/** What the ends of curves keep free of a gap, unless it is low. */
const straightEnds = 24;

/** Whether two jogs, drawn as curves in a gap of this height, come nearer to each other than `distance`. */
export function curvesComeClose(one: Jog, other: Jog, gap: number, distance: number): boolean {
  const height = Math.max(gap / 2, gap - straightEnds);
  const first = curveOf(one, height);
  const second = curveOf(other, height);
  return comesNear(first, second, distance) || comesNear(second, first, distance);
}

function curveOf({ from, to }: Jog, height: number): readonly Point[] {
  const lean = curveFactor(to - from, height);
  return Array.from({ length: pieces + 1 }, (_, at) => {
    const { across, along } = curveShares(lean, at / pieces);
    return { x: from + (to - from) * across, y: height * along };
  });
}

/** Whether a point of one line lies near the other line. */
const comesNear = (points: readonly Point[], line: readonly Point[], distance: number) =>
  points.some((point) =>
    line.some((from, at) => {
      const to = line[at + 1];
      return to !== undefined && isNear(point, from, to, distance);
    }),
  );

function isNear({ x, y }: Point, from: Point, to: Point, distance: number): boolean {
  if (y < from.y - distance || y > to.y + distance) return false;
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const along = ((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1);
  const share = Math.max(0, Math.min(1, along));
  return Math.hypot(from.x + dx * share - x, from.y + dy * share - y) < distance;
}
