import type { Box, CompoundEdge, Route, Side } from '../../layout/records';
import { boxSide } from './shape-ends';
import { isUpright } from './shape-geometry';

/** An end of an edge on a side of its node. */
export interface SideEnd {
  readonly edge: number;
  readonly route: Route;
  /** Where the end stands in the route. */
  readonly index: number;
  /** Where the edge goes from there, as a place along the side. */
  readonly toward: number;
}

export interface NodeSideEnds {
  readonly node: number;
  readonly side: Side;
  readonly ends: readonly SideEnd[];
}

/** The ends that meet on each side of each node, in the order in which their edges lie. Loops have no part in it. */
export function endsBySide(
  edges: readonly Readonly<CompoundEdge>[],
  boxes: readonly Readonly<Box>[],
): readonly NodeSideEnds[] {
  const sides = new Map<string, { node: number; side: Side; ends: SideEnd[] }>();
  for (const [edge, { src, dst, route }] of edges.entries()) {
    const last = route.length - 3;
    if (src === dst || last < 3) continue;
    for (const [node, index, next] of [
      [src, 0, 3],
      [dst, last, last - 3],
    ] as const) {
      const box = boxes[node];
      const side = box ? boxSide(route, index, box) : -1;
      if (side === -1) continue;
      const key = `${node} ${side}`;
      const known = sides.get(key) ?? { node, side, ends: [] };
      sides.set(key, known);
      known.ends.push({ edge, route, index, toward: route[next + alongSide(side)] ?? 0 });
    }
  }
  const all = Array.from(sides.values());
  for (const { ends } of all) ends.sort((one, other) => one.toward - other.toward);
  return all;
}

/** Which coordinate of a route's point runs along that side: its x (0) or its y (1). */
export const alongSide = (side: Side): 0 | 1 => (isUpright(side) ? 1 : 0);

/** Puts the ends of a side `step` apart, in the middle of the side. */
export function spreadEnds({ side, ends }: NodeSideEnds, box: Readonly<Box>, step: number): void {
  const middle = alongSide(side) === 1 ? box.y : box.x;
  for (const [order, { route, index }] of ends.entries()) {
    route[index + alongSide(side)] = middle + (order - (ends.length - 1) / 2) * step;
  }
}
