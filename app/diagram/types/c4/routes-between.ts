import type { Point } from '../../layout/route-points';
import { Axis, portsOf, withEnds } from './axis';
import { narrowLabel, onLine, wideLabel, type FoundRoute } from './label-piece';
import { hits, isNear, type FormedBox } from './outlines';
import type { RouteGrid } from './route-grid';

/** How near lines come to others that they pass. */
const clearance = 5;
/** How near lanes come to the sides that they run between, and to each other. */
const laneMargin = 6;
const leastLaneStep = 7;
const mostLaneSteps = 4;

/** Leads a slanted line around obstacles: straight out of one box, along a lane between both, straight into the other. */
export function routeBetween(
  start: FormedBox,
  end: FormedBox,
  obstacles: readonly FormedBox[],
  grid: RouteGrid,
): FoundRoute | undefined {
  // The line stays between the outer sides of the two.
  const reach = { w: start.w + end.w, h: start.h + end.h };
  const others = obstacles
    .filter(
      (box) =>
        box !== start &&
        box !== end &&
        isNear({ x: box.x, y: box.y, w: box.w + reach.w, h: box.h + reach.h }, start, end),
    )
    .map((box) => ({ ...box, w: box.w + 2 * clearance, h: box.h + 2 * clearance }));
  let best: { readonly cost: number; readonly route: FoundRoute; claim(): void } | undefined;
  for (const isLevel of [true, false]) {
    const axis = new Axis(isLevel);
    const isForward = axis.along(end) > axis.along(start);
    const [first, last] = isForward ? [start, end] : [end, start];
    const from = axis.along(first) + axis.length(first) / 2;
    const to = axis.along(last) - axis.length(last) / 2;
    if (from > to) continue;

    const turn = Math.sign(axis.across(end) - axis.across(start));
    const startSide = axis.side(isForward);
    const endSide = axis.side(!isForward);
    const startPorts = portsOf(
      start,
      startSide,
      axis.across(start),
      axis.breadth(start),
      turn,
      grid,
    );
    const endPorts = portsOf(end, endSide, axis.across(end), axis.breadth(end), -turn, grid);
    const route = firstMatch(startPorts, endPorts, lanesBetween(from, to), (out, into, lane) => {
      const corners = [axis.point(lane, out), axis.point(lane, into)] as const;
      const points = withEnds(
        start,
        end,
        corners,
        axis.point(axis.along(start), out),
        axis.point(axis.along(end), into),
      );
      if (others.some((box) => hits(box, points)) || !isFreeFor(points, grid)) return undefined;
      const cost = grid.crossings(points) * 1_000_000 + lengthOf(points);
      if (best && cost >= best.cost) return undefined;
      const room = isLevel ? narrowLabel : wideLabel;
      const label = { from: corners[0], to: corners[1], normal: onLine, lean: 0, room };
      return {
        cost,
        route: { points, label },
        claim() {
          grid.claim(start, startSide, out);
          grid.claim(end, endSide, into);
        },
      };
    });
    best = route ?? best;
  }
  best?.claim();
  return best?.route;
}

/** The middle between two sides, then places further and further from it. */
function lanesBetween(from: number, to: number): readonly number[] {
  const step = Math.max(leastLaneStep, (to - from) / 4);
  const steps = Array.from({ length: mostLaneSteps }, (_, index) => index + 1);
  return [0, ...steps.flatMap((count) => [count, -count])]
    .map((count) => (from + to) / 2 + count * step)
    .filter((lane) => lane >= from + laneMargin && lane <= to - laneMargin);
}

function firstMatch<Result>(
  starts: readonly number[],
  ends: readonly number[],
  lanes: readonly number[],
  attempt: (start: number, end: number, lane: number) => Result | undefined,
): Result | undefined {
  for (const start of starts) {
    for (const end of ends) {
      for (const lane of lanes) {
        const result = attempt(start, end, lane);
        if (result) return result;
      }
    }
  }
  return undefined;
}

const isFreeFor = (points: readonly Point[], grid: RouteGrid) =>
  points.every((to, index) => {
    const from = points[index - 1];
    return from === undefined || grid.isFree(from, to);
  });

const lengthOf = (points: readonly Point[]) =>
  points.reduce((sum, to, index) => {
    const from = points[index - 1] ?? to;
    return sum + Math.abs(to.x - from.x) + Math.abs(to.y - from.y);
  }, 0);
