import { svgNum } from '../engine/svg-text';
import type { EdgePath, Route } from './records';
import { goesOn, isAligned, isCorner, isSame, roundedCorner } from './route-points';
import type { Point, RoutePoint } from './route-points';

const stepRadius = 12;
/** The straight run that a marker gets behind its back. */
const markerRun = 6;

const nowhere: EdgePath = {
  d: '',
  tokens: [],
  sx: 0,
  sy: 0,
  sdx: 0,
  sdy: 0,
  ex: 0,
  ey: 0,
  edx: 0,
  edy: 0,
};

/**
 * The SVG path of a route, empty for fewer than two points. `curve` is "linear", "step", "stepBefore" or "stepAfter"; all
 * else draws rounded curves. The path stops `startInset` and `endInset` short of its ends to leave room for markers; the
 * gaps are the lengths that stay straight there, the insets included.
 */
export function edgePath(
  route: Readonly<Route>,
  curve?: string,
  startInset = 0,
  endInset = 0,
  startGap = gapBehind(startInset),
  endGap = gapBehind(endInset),
): EdgePath {
  const isLinear = curve === 'linear';
  const points = readPoints(route, curve);
  const [first, second] = points;
  const last = points.at(-1);
  const beforeLast = points.at(-2);
  if (!first || !second || !last || !beforeLast) return nowhere;

  const startWay = wayBetween(first, second, isLinear);
  const endWay = wayBetween(beforeLast, last, isLinear);
  points[0] = moved(first, startWay, startInset);
  points[points.length - 1] = moved(last, endWay, -endInset);
  addMarkerRuns(points, startWay, startGap - startInset, endWay, endGap - endInset, isLinear);

  const path = curve?.startsWith('step')
    ? drawPath(points, isLinear, stepRadius)
    : drawPath(points, isLinear);
  return {
    ...path,
    sx: first.x,
    sy: first.y,
    sdx: -startWay.x,
    sdy: -startWay.y,
    ex: last.x,
    ey: last.y,
    edx: endWay.x,
    edy: endWay.y,
  };
}

/** The length that stays straight at an end whose marker is `inset` long. */
export const gapBehind = (inset: number): number => (inset > 0 ? inset + markerRun : 0);

/** How far a curved piece leans on the flow, as a share of its length along the flow. */
export const curveFactor = (cross: number, main: number): number =>
  Math.max(0.25, Math.min(0.5, (4 * Math.abs(main)) / (Math.abs(cross) || 1)));

/** How far a curved piece has come across the flow and along it, as shares of its lengths there; `t` runs from 0 to 1. */
export function curveShares(
  lean: number,
  t: number,
): { readonly across: number; readonly along: number } {
  const rest = 1 - t;
  return {
    across: t * t * (3 - 2 * t),
    along: 3 * lean * t * rest * rest + 3 * (1 - lean) * t * t * rest + t * t * t,
  };
}

function readPoints(route: Readonly<Route>, curve: string | undefined): RoutePoint[] {
  if (!curve?.startsWith('step')) return [...route];
  return route.flatMap((point, at) => {
    const previous = route[at - 1];
    return previous ? [...elbows(previous, point, curve), point] : [point];
  });
}

/** The bends of a step, where the points don't lie on one line. */
function elbows(from: RoutePoint, to: RoutePoint, curve: string): RoutePoint[] {
  if (isAligned(from, to)) return [];
  const bendAt = (start: number, end: number) =>
    curve === 'stepBefore' ? start : curve === 'stepAfter' ? end : (start + end) / 2;
  const bends =
    to.axis === 0
      ? [from.x, to.x].map((x) => ({ x, y: bendAt(from.y, to.y), axis: 0 }))
      : [from.y, to.y].map((y) => ({ x: bendAt(from.x, to.x), y, axis: 1 }));
  return bends.filter((bend) => !isSame(bend, from) && !isSame(bend, to));
}

const moved = (point: RoutePoint, way: Point, distance: number): RoutePoint => ({
  x: point.x + way.x * distance,
  y: point.y + way.y * distance,
  axis: point.axis,
});

/** The direction in which a piece arrives: its own when straight, else that of the flow. */
function wayBetween(from: RoutePoint, to: RoutePoint, isLinear: boolean): Point {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const length = Math.hypot(dx, dy);
  if (length > 0 && (isLinear || isAligned(from, to))) return { x: dx / length, y: dy / length };
  return to.axis === 0 ? { x: 0, y: dy < 0 ? -1 : 1 } : { x: dx < 0 ? -1 : 1, y: 0 };
}

/** Lets curves and corners end a little before the markers, which then sit on a straight piece. */
function addMarkerRuns(
  points: RoutePoint[],
  startWay: Point,
  startRoom: number,
  endWay: Point,
  endRoom: number,
  isLinear: boolean,
) {
  const [first, second, third] = points;
  const last = points.at(-1);
  const beforeLast = points.at(-2);
  if (!first || !second || !last || !beforeLast || isLinear) return;

  const startBends = !isAligned(first, second) || isCorner(first, second, third);
  const endBends = !isAligned(beforeLast, last) || isCorner(points.at(-3), beforeLast, last);
  const startRun = startBends ? runLength(startRoom, extentAlong(startWay, first, second)) : 0;
  const endRun = endBends ? runLength(endRoom, extentAlong(endWay, beforeLast, last)) : 0;
  if (endRun >= 1) points.splice(-1, 0, moved(last, endWay, -endRun));
  if (startRun >= 1) {
    points.splice(1, 0, { ...moved(first, startWay, startRun), axis: second.axis });
  }
}

const extentAlong = (way: Point, from: Point, to: Point) =>
  Math.abs((to.x - from.x) * way.x + (to.y - from.y) * way.y);

function runLength(room: number, length: number): number {
  if (room <= 0) return 0;
  const beyondRun = Math.min(Math.max(0, room - markerRun), length / 4);
  return beyondRun + Math.min(room - beyondRun, (length - beyondRun) / 4);
}

function drawPath(points: readonly RoutePoint[], isLinear: boolean, largestRadius = Infinity) {
  const tokens: number[] = [];
  let d = '';
  let pen: Point = { x: NaN, y: NaN };
  const draw = (command: string, ...to: readonly [...Point[], Point]) => {
    d += command + to.map(({ x, y }) => `${svgNum(x)},${svgNum(y)}`).join(' ');
    tokens.push(command.charCodeAt(0), to.length * 2);
    for (const { x, y } of to) tokens.push(hundredth(x), hundredth(y));
    pen = to[to.length - 1] ?? pen;
  };
  const lineTo = (point: Point) => {
    if (!isSame(pen, point)) draw('L', point);
  };

  const isStep = largestRadius < Infinity;
  for (const [at, point] of points.entries()) {
    const previous = points[at - 1];
    const next = points[at + 1];
    const corner = isLinear ? undefined : roundedCorner(points, at, largestRadius);
    if (!previous) {
      draw('M', point);
    } else if (!isLinear && !isAligned(previous, point)) {
      draw('C', ...controls(previous, point), point);
    } else if (corner) {
      lineTo(corner.start);
      if (isStep) draw('Q', point, corner.end);
      else draw('C', ...corner.controls, corner.end);
    } else if (!next || !goesOn(previous, point, next)) {
      lineTo(point);
    }
  }
  return { d, tokens };
}

function controls(from: Point, to: RoutePoint): [Point, Point] {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  if (to.axis === 0) {
    const lean = dy * curveFactor(dx, dy);
    return [
      { x: from.x, y: from.y + lean },
      { x: to.x, y: to.y - lean },
    ];
  }
  const lean = dx * curveFactor(dy, dx);
  return [
    { x: from.x + lean, y: from.y },
    { x: to.x - lean, y: to.y },
  ];
}

const hundredth = (value: number) => Math.round(value * 100) / 100 || 0;
