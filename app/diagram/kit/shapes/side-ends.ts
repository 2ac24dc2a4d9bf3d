import type { Box, CompoundEdge, CompoundNode, Route } from '../../layout/records';
import { movePoint } from '../../layout/route-points';
import { acrossSide, alongSide, isUpright, outwardOf, type Side } from '../../layout/sides';
import { boxSide } from './shape-ends';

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
    const last = route.length - 1;
    if (src === dst || last < 1) continue;
    for (const [node, index, next] of [
      [src, 0, 1],
      [dst, last, last - 1],
    ] as const) {
      const box = boxes[node];
      const side = box && boxSide(route[index], box);
      if (!side) continue;
      const key = `${node} ${side}`;
      const known = sides.get(key) ?? { node, side, ends: [] };
      sides.set(key, known);
      known.ends.push({ edge, route, index, toward: route[next]?.[alongSide(side)] ?? 0 });
    }
  }
  const all = Array.from(sides.values());
  for (const { ends } of all) ends.sort((one, other) => one.toward - other.toward);
  return all;
}

/** Puts the ends of a side `step` apart, in the middle of the side. */
export function spreadEnds({ side, ends }: NodeSideEnds, box: Readonly<Box>, step: number): void {
  const along = alongSide(side);
  for (const [order, { route, index }] of ends.entries()) {
    movePoint(route, index, along, box[along] + (order - (ends.length - 1) / 2) * step);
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
    const [along, across] = [alongSide(side), acrossSide(side)];
    const spare = isUpright(side) ? (box.w - w) / 2 : (box.h - h) / 2;
    for (const { route, index } of ends) {
      const place = route[index]?.[across] ?? 0;
      movePoint(route, index, across, place - outwardOf(side) * spare);
    }
    if (ends.length < 2) continue;
    const before = ends.map(({ route, index }) => route[index]?.[along] ?? 0);
    if (areSpread(before)) continue;
    const length = spanOfSide(isUpright(side) ? h : w);
    spreadEnds(sideEnds, box, Math.min(mostStep, length / (ends.length - 1)));
    for (const [order, end] of ends.entries()) moveRun(end, side, before[order] ?? 0, box, boxes);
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
  side: Side,
  before: number,
  node: Readonly<CompoundNode>,
  boxes: readonly Readonly<CompoundNode>[],
) {
  const next = index === 0 ? 1 : index - 1;
  const [end, turn] = [route[index], route[next]];
  const isInner = next > 0 && next + 1 < route.length;
  const [along, across] = [alongSide(side), acrossSide(side)];
  if (!end || !turn || !isInner || Math.abs(turn[along] - before) > 0.5) return;
  const place = end[along];
  const low = Math.min(end[across], turn[across]);
  const high = Math.max(end[across], turn[across]);
  const isFree = boxes.every((box) => {
    if (box === node || box.isGroup) return true;
    const [width, length] = isUpright(side) ? [box.h, box.w] : [box.w, box.h];
    return (
      Math.abs(box[along] - place) >= width / 2 + clearance ||
      box[across] + length / 2 <= low ||
      box[across] - length / 2 >= high
    );
  });
  if (isFree) movePoint(route, next, along, place);
}
