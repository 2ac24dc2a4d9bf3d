import type { Box, CompoundEdge, CompoundNode, Route, Side } from '../../layout/records';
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

/** Ends stay that far from the corners of what they lead to. */
const cornerMargin = 14;
/** Markers side by side need so much. */
const leastStep = 8;
/** How near a line may come to a node that it passes. */
const clearance = 4;

/** The `span` of a node whose sides are so long, for a layout that is to spread the ends itself. */
export const spanOfSide = (length: number): number => Math.max(0, length - 2 * cornerMargin);

/** What is drawn in the middle of its box in the layout. */
interface DrawnNode {
  readonly box: Readonly<CompoundNode>;
  readonly w: number;
  readonly h: number;
}

/**
 * Brings the ends of placed edges from the boxes of the layout onto what is drawn there, and apart where several meet on
 * one side: `mostStep` at most.
 */
export function arrangeSideEnds(
  edges: readonly Readonly<CompoundEdge>[],
  nodes: readonly DrawnNode[],
  mostStep: number,
): void {
  const boxes = nodes.map(({ box }) => box);
  for (const sideEnds of endsBySide(edges, boxes)) {
    const { side, ends } = sideEnds;
    const node = nodes[sideEnds.node];
    if (!node) continue;
    const { box, w, h } = node;
    const along = alongSide(side);
    const spare = isUpright(side) ? (box.w - w) / 2 : (box.h - h) / 2;
    const inward = side === 0 || side === 3 ? spare : -spare;
    for (const { route, index } of ends) {
      const across = index + 1 - along;
      route[across] = (route[across] ?? 0) + inward;
    }
    if (ends.length < 2) continue;
    const before = ends.map(({ route, index }) => route[index + along] ?? 0);
    if (areSpread(before)) continue;
    const length = spanOfSide(isUpright(side) ? h : w);
    spreadEnds(sideEnds, box, Math.min(mostStep, length / (ends.length - 1)));
    for (const [order, end] of ends.entries()) moveRun(end, along, before[order] ?? 0, box, boxes);
  }
}

/** Whether the layout has spread them, as it does for nodes with a `span`. */
function areSpread(places: readonly number[]): boolean {
  const sorted = places.toSorted((one, other) => one - other);
  return sorted.every((place, at) => at === 0 || place - (sorted[at - 1] ?? 0) >= leastStep);
}

/** The straight run that led to an end follows it, so that the line doesn't bend right before its node. */
function moveRun(
  { route, index }: SideEnd,
  along: 0 | 1,
  before: number,
  node: Readonly<CompoundNode>,
  boxes: readonly Readonly<CompoundNode>[],
) {
  const next = index === 0 ? 3 : index - 3;
  const isInner = next > 0 && next + 3 < route.length;
  if (!isInner || Math.abs((route[next + along] ?? 0) - before) > 0.5) return;
  const place = route[index + along] ?? 0;
  const [from, to] = [index, next].map((at) => route[at + 1 - along] ?? 0);
  const [low, high] = [Math.min(from ?? 0, to ?? 0), Math.max(from ?? 0, to ?? 0)];
  const isFree = boxes.every((box) => {
    if (box === node || box.isGroup) return true;
    const [beside, ahead] = along === 0 ? [box.x, box.y] : [box.y, box.x];
    const [width, length] = along === 0 ? [box.w, box.h] : [box.h, box.w];
    return (
      Math.abs(beside - place) >= width / 2 + clearance ||
      ahead + length / 2 <= low ||
      ahead - length / 2 >= high
    );
  });
  if (isFree) route[next + along] = place;
}
