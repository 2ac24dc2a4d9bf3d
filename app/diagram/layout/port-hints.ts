import type { Level, Port } from './group-levels';
import { exitSide, isFlowSide } from './level-input';
import { isSame, type Point } from './route-points';
import { alongSide, sides } from './sides';

/** An edge that strays less than this still runs straight. */
const sameCourse = 0.5;

/**
 * Looks where the edges lead that leave a level's group with the flow or across it, and gives their ports hints accordingly.
 * Tells whether they stand in another order now.
 */
export function hintPorts(level: Level): boolean {
  const { direction, ports, x, y } = level;
  let hasNewOrder = false;
  for (const side of sides) {
    if (isFlowSide(side, direction) && side !== exitSide(direction)) continue;
    const along = alongSide(side);
    const leaving = ports.filter((port) => port.side === side);
    for (const port of leaving) {
      const target = targetOf(port, { x: x + port.x, y: y + port.y }, along);
      port.hint = target === undefined ? port[along] : target - level[along];
    }
    leaving.sort((one, other) => one[along] - other[along]);
    if (leaving.some((port, at) => port.hint > (leaving[at + 1]?.hint ?? Infinity))) {
      hasNewOrder = true;
    }
  }
  return hasNewOrder;
}

/** Where the edge goes when it first turns aside beyond the port, which lies at `place`. */
function targetOf({ edge: { route }, isLeaving }: Port, place: Point, along: 'x' | 'y') {
  const points = isLeaving ? route : route.toReversed();
  const start = points.findLastIndex((point) => isSame(point, place));
  if (start < 0) return undefined;
  return points
    .slice(start)
    .map((point) => point[along])
    .find((target) => Math.abs(target - place[along]) >= sameCourse);
}
