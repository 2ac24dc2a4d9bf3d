import type { NodeSideEnds, SideEnd } from '../../kit/shapes/side-ends';
import type { Box } from '../../layout/records';
import { movePoint, type Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';
import { alongSide, isUpright, outwardOf, type Side } from '../../layout/sides';
import { figureHeight, figureWidth, type UseCaseBox } from './sizes';

/** Between ends on one side of a node. */
const mostStep = 14;
const cornerMargin = 8;
const straightness = 2;
/** How far edges stay away from a figure, beside it and above or below. */
const besideFigure = 3;
const aboveFigure = 2;

/** Brings the ends of edges onto the outlines of their nodes, and apart where several meet on one side. */
export function spreadPorts(allEnds: readonly NodeSideEnds[], nodes: readonly UseCaseBox[]): void {
  const others = nodes.map(({ box }) => box).filter(({ isGroup }) => !isGroup);
  for (const { node: index, side, ends } of allEnds) {
    const node = nodes[index];
    if (!node || node.box.isGroup) continue;
    const step = Math.min(mostStep, sideSpan(node, side) / Math.max(1, ends.length - 1));
    const runs = ends
      .map((end) => ({ end, ...straightRun(end, side) }))
      // Those that set out side by side part later.
      .sort((one, other) => one.end.toward - other.end.toward || one.toward - other.toward);
    for (const [order, { end, points }] of runs.entries()) {
      const place = sidePoint(node, side, (order - (ends.length - 1) / 2) * step);
      moveRun(
        end,
        points,
        side,
        place,
        others.filter((box) => box !== node.box),
      );
    }
  }
}

/** The inner points up to which an edge runs straight out of its node, and where it goes then, as a place along the side. */
function straightRun({ route, index }: SideEnd, side: Side) {
  const along = alongSide(side);
  const step = index === 0 ? 1 : -1;
  const start = route[index]?.[along] ?? 0;
  const points: number[] = [];
  let at = index + step;
  while (Math.abs((route[at]?.[along] ?? NaN) - start) < straightness) {
    points.push(at);
    at += step;
  }
  return { points, toward: route[at]?.[along] ?? start };
}

/** Moves an end, and the straight run behind it if nothing stands in its new way. */
function moveRun(
  { route, index }: SideEnd,
  points: readonly number[],
  side: Side,
  place: Point,
  boxes: readonly Box[],
) {
  const along = alongSide(side);
  const isInner = (at: number) => at > 0 && at < route.length - 1;
  const last = route[points.findLast(isInner) ?? -1];
  // A run to the other end is kept straight by that end.
  if (last && points.every(isInner)) {
    const to = { ...last, [along]: place[along] };
    if (!boxes.some((box) => segmentEntry(box, place, to) <= 1)) {
      for (const at of points) movePoint(route, at, along, place[along]);
    }
  }
  movePoint(route, index, 'x', place.x);
  movePoint(route, index, 'y', place.y);
}

/** The length of a side on which edges may end. */
export function sideSpan({ node, w, h }: UseCaseBox, side: Side): number {
  const length = isUpright(side) ? h : w;
  if (node.kind === 'actor') return isUpright(side) ? 0.5 * figureHeight : 0.6 * figureWidth;
  return node.kind === 'ellipse' ? 0.6 * length : Math.max(0, length - 2 * cornerMargin);
}

/** The place on a node's outline that lies `offset` from the middle of a side. */
export function sidePoint({ node, w, h, box }: UseCaseBox, side: Side, offset: number): Point {
  const outward = outwardOf(side);
  const isActor = node.kind === 'actor';
  const roundness = (length: number) =>
    node.kind === 'ellipse' ? Math.sqrt(Math.max(0, 1 - (offset / (length / 2)) ** 2)) : 1;
  if (isUpright(side)) {
    const half = isActor ? figureWidth / 2 + besideFigure : (w / 2) * roundness(h);
    // The lines of a figure meet it in its middle, above the name.
    const middle = isActor ? (figureHeight - h) / 2 : 0;
    return { x: box.x + outward * half, y: box.y + middle + offset };
  }
  const half = (h / 2) * roundness(w) + (isActor ? aboveFigure : 0);
  return { x: box.x + offset, y: box.y + outward * half };
}
