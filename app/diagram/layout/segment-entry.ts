import type { Box } from './records';
import type { Point } from './route-points';

/** How far along the line from one point to the other, from 0 to 1, it enters the box; Infinity when it passes by. */
export function segmentEntry({ x, y, w, h }: Readonly<Box>, from: Point, to: Point): number {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  // The line is clipped by the sides of the box, one after the other.
  const limits: readonly (readonly [step: number, room: number])[] = [
    [-dx, from.x - (x - w / 2)],
    [dx, x + w / 2 - from.x],
    [-dy, from.y - (y - h / 2)],
    [dy, y + h / 2 - from.y],
  ];
  let start = 0;
  let end = 1;
  for (const [step, room] of limits) {
    if (step === 0) {
      if (room < 0) return Infinity;
    } else if (step < 0) {
      start = Math.max(start, room / step);
    } else {
      end = Math.min(end, room / step);
    }
  }
  return start <= end ? start : Infinity;
}
