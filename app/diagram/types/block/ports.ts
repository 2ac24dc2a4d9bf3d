import { stepsBetween, type Point } from '../../layout/route-points';
import { alongSide, isUpright, type Side } from '../../layout/sides';
import type { EdgeRoute } from './records';
import { onSide } from './route-ends';

const portStep = 10;
/** Ends keep this distance from the corners of their blocks. */
const cornerRoom = 8;

/** Of an edge that runs straight between two blocks. */
const straight = 'straight';

interface PortEnd {
  readonly route: EdgeRoute;
  readonly isStart: boolean;
  readonly side: Side;
  /** Ends with the same one stay together. */
  readonly lane: string;
  /** From left to right, or from top to bottom: what turns aside soonest lies outermost. */
  readonly order: number;
}

/** Moves ends apart that leave a block at one point into different lanes: else a line seems to come from another's arrow. */
export function spreadPorts(routes: readonly EdgeRoute[]): void {
  const ports = new Map<string, PortEnd[]>();
  for (const route of routes) {
    const { points } = route;
    for (const isStart of [true, false]) {
      const [end, turn, next] = isStart ? points : points.toReversed();
      if (!end || !turn) continue;
      const side = sideTowards(end, turn);
      const way = next ? Math.sign(next[alongSide(side)] - turn[alongSide(side)]) : 0;
      const depth = stepsBetween(end, turn);
      const lane = next ? `${isStart} ${way} ${depth}` : straight;
      const key = `${end.x} ${end.y}`;
      const port = ports.get(key) ?? [];
      ports.set(key, port);
      port.push({ route, isStart, side, lane, order: way / (1 + depth) });
    }
  }
  for (const port of ports.values()) {
    const lanes = [...new Set(port.toSorted((a, b) => a.order - b.order).map(({ lane }) => lane))];
    if (lanes.length < 2) continue;
    const middle = lanes.includes(straight) ? lanes.indexOf(straight) : (lanes.length - 1) / 2;
    const furthest = Math.max(middle, lanes.length - 1 - middle);
    for (const { route, isStart, side, lane } of port) {
      if (route.points.length < 4) continue;
      const cell = isStart ? route.from : route.to;
      const { w, h } = cell.drawn;
      const room = Math.max(0, (isUpright(side) ? h : w) / 2 - cornerRoom);
      const shift = (lanes.indexOf(lane) - middle) * Math.min(portStep, room / furthest);
      const points = isStart ? [...route.points] : route.points.toReversed();
      const [end, turn] = points;
      if (!end || !turn) continue;
      const along = alongSide(side);
      points[0] = onSide(cell, side, end[along] + shift);
      points[1] = { ...turn, [along]: turn[along] + shift };
      route.points = isStart ? points : points.reverse();
    }
  }
}

/** The side of a block that a line leaves on its way to a point. */
function sideTowards(from: Point, to: Point): Side {
  if (from.x === to.x) return to.y > from.y ? 'bottom' : 'top';
  return to.x > from.x ? 'right' : 'left';
}
