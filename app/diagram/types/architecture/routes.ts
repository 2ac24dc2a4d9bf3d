import { arrowInset } from '../../layout/markers';
import { isSame, type Point } from '../../layout/route-points';
import type { ArchitectureEdge, ArchitectureEnd, ArchitectureSide } from './model';
import type { ArchitectureLayout, Bounds } from './sizes';

/** Where an edge meets a service or the border of a group. */
export interface RouteEnd extends Point {
  /** The direction in which its side looks. */
  readonly dx: number;
  readonly dy: number;
  /** What the edge and its label keep off. */
  readonly box: Bounds;
  /** Between the end and the tip of its arrow. */
  readonly gap: number;
  /** The line goes on to a junction inside the group. */
  readonly wire?: Point | undefined;
}

export interface EdgeRoute {
  readonly edge: ArchitectureEdge;
  readonly start: RouteEnd;
  readonly end: RouteEnd;
  readonly points: readonly Point[];
}

const stub = 12;
export const junctionRadius = 3;
/** Two ends at one place are moved apart by this to both sides. */
const apart = 8;
const belowLabel = 2;

const ways: Readonly<Record<ArchitectureSide, { readonly dx: number; readonly dy: number }>> = {
  L: { dx: -1, dy: 0 },
  R: { dx: 1, dy: 0 },
  T: { dx: 0, dy: -1 },
  B: { dx: 0, dy: 1 },
};

/** Leads an edge along the axes between the sides that its author named. */
export function routeEdge(
  edge: ArchitectureEdge,
  layout: ArchitectureLayout,
  iconSize: number,
): EdgeRoute {
  let start = endOf(edge.left, layout, iconSize);
  let end = endOf(edge.right, layout, iconSize);
  if (isSame(start, end) && start.dx === end.dx && start.dy === end.dy) {
    const across = start.dx === 0 ? { x: apart, y: 0 } : { x: 0, y: apart };
    start = { ...start, x: start.x - across.x, y: start.y - across.y };
    end = { ...end, x: end.x + across.x, y: end.y + across.y };
  }
  const line = [...(start.wire ? [start.wire] : []), ...between(start, end)];
  if (end.wire) line.push(end.wire);
  return { edge, start, end, points: withoutIdlePoints(line) };
}

function endOf(
  { id, side, group: isAtBorder }: ArchitectureEnd,
  { nodes, groups }: ArchitectureLayout,
  iconSize: number,
): RouteEnd {
  const placed = nodes.get(id);
  const { x = 0, top = 0, width = 0, height = 0, label, node } = placed ?? {};
  const way = ways[side];
  const middle = { x, y: top + iconSize / 2 };
  const isJunction = node?.type === 'junction';
  const group = isAtBorder ? groups.get(node?.in ?? '') : undefined;
  if (group) {
    const { left, right, top: upper, bottom } = group.bounds;
    const border =
      way.dx === 0
        ? { x, y: side === 'T' ? upper : bottom }
        : { x: side === 'L' ? left : right, y: middle.y };
    return { ...border, ...way, box: group.bounds, gap: 0, wire: isJunction ? middle : undefined };
  }
  if (isJunction) {
    const box = { left: x, right: x, top: middle.y, bottom: middle.y };
    return { ...middle, ...way, box, gap: junctionRadius };
  }
  const box = { left: x - width / 2, right: x + width / 2, top, bottom: top + height };
  const below = top + height + (label?.height ? belowLabel : 0);
  const point =
    way.dx === 0
      ? { x, y: side === 'T' ? top : below }
      : { x: x + (way.dx * iconSize) / 2, y: middle.y };
  return { ...point, ...way, box, gap: 0 };
}

/** The way between two ends. Where the first one looks up or down, the drawing is read with its axes exchanged. */
function between(a: RouteEnd, b: RouteEnd): readonly Point[] {
  if (a.dx !== 0) return fromUpright(a, b);
  return fromUpright(turned(a), turned(b)).map(({ x, y }) => ({ x: y, y: x }));
}

const turned = ({ x, y, dx, dy, box, gap }: RouteEnd): RouteEnd => ({
  x: y,
  y: x,
  dx: dy,
  dy: dx,
  box: { left: box.top, top: box.left, right: box.bottom, bottom: box.right },
  gap,
});

/** The way from an end on a left or right side. */
function fromUpright(a: RouteEnd, b: RouteEnd): readonly Point[] {
  const aStub = { x: a.x + stub * a.dx, y: a.y };
  const bStub = { x: b.x + stub * b.dx, y: b.y + stub * b.dy };
  const isAhead = (b.x - a.x) * a.dx > 0;
  if (b.dx === 0) {
    if (isAhead && (a.y - b.y) * b.dy > 0) return [a, { x: b.x, y: a.y }, b];
    return [a, aStub, { x: aStub.x, y: bStub.y }, bStub, b];
  }
  const offset = Math.abs(b.y - a.y);
  const step = (x: number) => [a, { x, y: a.y }, { x, y: b.y }, b];
  if (a.dx !== b.dx && isAhead) return offset < 0.5 ? [a, b] : step(stepPlace(a, b));
  if (a.dx === b.dx && offset >= 1) {
    return step(a.dx > 0 ? Math.max(a.x, b.x) + stub : Math.min(a.x, b.x) - stub);
  }
  const y = channel(a.box, b.box);
  return [a, aStub, { x: aStub.x, y }, { x: bStub.x, y }, bStub, b];
}

/** Where a step between two facing ends stands: in the middle of the room between their boxes. */
function stepPlace(a: RouteEnd, b: RouteEnd): number {
  const [from, to] = a.dx > 0 ? [a.box.right, b.box.left] : [b.box.right, a.box.left];
  return from <= to ? (from + to) / 2 : (a.x + b.x) / 2;
}

/** The height of a line that passes between two boxes, or below both. */
function channel(a: Bounds, b: Bounds): number {
  if (a.bottom + stub <= b.top) return (a.bottom + b.top) / 2;
  if (b.bottom + stub <= a.top) return (b.bottom + a.top) / 2;
  return Math.max(a.bottom, b.bottom) + stub;
}

/** Leaves out points that are doubled or lie on the way between their neighbours. */
function withoutIdlePoints(line: readonly Point[]): readonly Point[] {
  const points: Point[] = [];
  for (const point of line) {
    const last = points.at(-1);
    if (last && isSame(last, point)) continue;
    const beforeLast = points.at(-2);
    if (last && beforeLast && isOnLine(beforeLast, last, point)) points.pop();
    points.push(point);
  }
  return points;
}

const isOnLine = (from: Point, point: Point, to: Point) =>
  (['x', 'y'] as const).some(
    (axis) => isClose(from[axis], point[axis]) && isClose(point[axis], to[axis]),
  );

const isClose = (one: number, other: number) => Math.abs(one - other) < 0.01;

/** How far a line stops short of an end, for its arrowhead. */
export const insetOf = ({ gap, wire }: RouteEnd, into: boolean): number =>
  into && !wire ? arrowInset('arrow_point') + gap : 0;
