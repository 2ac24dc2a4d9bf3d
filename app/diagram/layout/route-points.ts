export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface RoutePoint extends Point {
  /** 1 where the flow runs horizontally. */
  readonly axis: number;
}

/** Coordinates closer than this are the same. */
const sameWithin = 0.01;

/** How far the controls of a rounded corner lie from it, as a share of its radius. */
const cornerPull = 0.38;

/** Moves a point of a route along one coordinate. */
export function movePoint(route: RoutePoint[], index: number, along: 'x' | 'y', to: number): void {
  const point = route[index];
  if (point) route[index] = { ...point, [along]: to };
}

export const isSame = (one: Point, other: Point): boolean =>
  Math.abs(one.x - other.x) < sameWithin && Math.abs(one.y - other.y) < sameWithin;

/** Whether the line between the two runs along an axis. */
export const isAligned = (one: Point, other: Point): boolean =>
  Math.abs(one.x - other.x) < sameWithin || Math.abs(one.y - other.y) < sameWithin;

/** Which way the second point lies from the first, as a step of length 1; none where they are the same. */
export function directionTo(from: Point, to: Point): Point {
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
}

export const stepsBetween = (from: Point, to: Point): number =>
  Math.abs(to.x - from.x) + Math.abs(to.y - from.y);

/** Whether a line along an axis goes on in its direction. */
export const goesOn = (from: Point, point: Point, to: Point): boolean =>
  isAligned(from, point) &&
  isAligned(point, to) &&
  (point.x - from.x) * (to.x - point.x) + (point.y - from.y) * (to.y - point.y) > 0;

/** A right angle between two lines along the axes. */
export function isCorner(from: Point | undefined, corner: Point, to: Point | undefined): boolean {
  if (!from || !to || !isAligned(from, corner) || !isAligned(corner, to)) return false;
  if (isSame(from, corner) || isSame(corner, to)) return false;
  return Math.abs(from.x - corner.x) < sameWithin !== Math.abs(corner.x - to.x) < sameWithin;
}

/** The curve that rounds a corner. */
export interface RoundedCorner {
  readonly start: Point;
  readonly controls: readonly [Point, Point];
  readonly end: Point;
}

/**
 * Rounds the corner at `points[at]`, if there is one: from the point before it to the one behind it, or half the way where
 * another corner follows. With `mostRadius` both sides are the same and not longer than that.
 */
export function roundedCorner(
  points: readonly Point[],
  at: number,
  mostRadius = Infinity,
): RoundedCorner | undefined {
  const corner = points[at];
  const previous = points[at - 1];
  const next = points[at + 1];
  if (!corner || !previous || !next || !isCorner(previous, corner, next)) return undefined;
  const isShared = (from: Point | undefined, other: Point, to: Point | undefined) =>
    isCorner(from, other, to) ? 2 : 1;
  let before = stepsBetween(previous, corner) / isShared(points[at - 2], previous, corner);
  let after = stepsBetween(corner, next) / isShared(corner, next, points[at + 2]);
  if (mostRadius < Infinity) before = after = Math.min(mostRadius, before, after);
  return {
    start: towards(corner, previous, before),
    controls: [
      towards(corner, previous, before * cornerPull),
      towards(corner, next, after * cornerPull),
    ],
    end: towards(corner, next, after),
  };
}

/** The point at a distance from another one on the way along an axis to a third. */
function towards(from: Point, to: Point, distance: number): Point {
  const share = distance / stepsBetween(from, to);
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}
