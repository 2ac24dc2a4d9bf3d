import type { Level, Port } from './group-levels';
import { exitSide, isFlowSide } from './level-input';
import type { Side } from './records';
import { isSame, pointsOf } from './route-points';

/** An edge that strays less than this still runs straight. */
const sameCourse = 0.5;

/**
 * Looks where the edges lead that leave a level's group with the flow or across it, and gives their ports hints accordingly.
 * Tells whether they stand in another order now.
 */
export function hintPorts({ direction, ports, x, y }: Level): boolean {
  let hasNewOrder = false;
  for (const side of sides) {
    if (isFlowSide(side, direction) && side !== exitSide(direction)) continue;
    const isSideways = side % 2 === 1;
    const along = (port: Port) => (isSideways ? port.y : port.x);
    const leaving = ports.filter((port) => port.side === side);
    for (const port of leaving) {
      const target = targetOf(port, x + port.x, y + port.y, isSideways);
      port.hint = target === undefined ? along(port) : target - (isSideways ? y : x);
    }
    leaving.sort((one, other) => along(one) - along(other));
    if (leaving.some((port, at) => port.hint > (leaving[at + 1]?.hint ?? Infinity))) {
      hasNewOrder = true;
    }
  }
  return hasNewOrder;
}

const sides: readonly Side[] = [0, 1, 2, 3];

/** Where the edge goes when it first turns aside beyond the port at (x, y). */
function targetOf({ edge: { route }, isLeaving }: Port, x: number, y: number, isSideways: boolean) {
  const points = pointsOf(route);
  if (!isLeaving) points.reverse();
  const start = points.findLastIndex((point) => isSame(point, { x, y }));
  if (start < 0) return undefined;
  return points
    .slice(start)
    .map((point) => (isSideways ? point.y : point.x))
    .find((place) => Math.abs(place - (isSideways ? y : x)) >= sameCourse);
}
