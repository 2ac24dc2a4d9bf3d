import type { Point } from '../../layout/route-points';
import { Axis, portsOf, withEnds } from './axis';
import { narrowLabel, onLine, wideLabel, type FoundRoute } from './label-piece';
import { besideShape, hits, type FormedBox } from './outlines';
import type { RouteGrid } from './route-grid';
import { isWide, type Segment } from './straight-lines';

/** A line around others keeps this distance, or up to four steps more. */
const clearance = 20;
const stepAside = 7;
const mostSteps = 4;

/** Leads a line that runs along an axis around what stands in its way, on the better side. */
export function detour(
  start: FormedBox,
  end: FormedBox,
  segment: Segment,
  obstacles: readonly FormedBox[],
  grid: RouteGrid,
): FoundRoute | undefined {
  const isLevel = isWide(segment);
  const axis = new Axis(isLevel);
  const others = obstacles.filter((box) => box !== start && box !== end);
  const passed = new Set([
    start,
    end,
    ...others.filter((box) => hits(box, segment.points, besideShape)),
  ]);
  const turn = Math.sign(axis.along(end) - axis.along(start));
  const edge = (box: FormedBox, side: number) => axis.across(box) + (side * axis.breadth(box)) / 2;
  const ends = [start, end].flatMap((box) =>
    [-1, 1].map((half) => axis.along(box) + (half * axis.length(box)) / 2),
  );
  const [low, high] = [Math.min(...ends), Math.max(...ends)];
  const beside = others.filter(
    (box) =>
      !passed.has(box) &&
      axis.along(box) - axis.length(box) / 2 < high &&
      low < axis.along(box) + axis.length(box) / 2,
  );

  /** `side` is 1 for the right of the line or below it, -1 for the other. */
  const attempt = (side: 1 | -1) => {
    const reach = Math.max(...Array.from(passed, (box) => side * edge(box, side)));
    const port = new Axis(!isLevel).side(side > 0);
    const [out = 0] = portsOf(start, port, axis.along(start), axis.length(start), turn, grid);
    const [into = 0] = portsOf(end, port, axis.along(end), axis.length(end), -turn, grid);
    const around = (step: number) => {
      const lane = side * (reach + clearance + step * stepAside);
      return withEnds(
        start,
        end,
        [axis.point(out, lane), axis.point(into, lane)],
        axis.point(out, axis.across(start)),
        axis.point(into, axis.across(end)),
      );
    };
    let points: readonly Point[] | undefined;
    let step = 0;
    for (; step <= mostSteps; step++) {
      const candidate = around(step);
      if (others.some((box) => hits(box, candidate, besideShape))) continue;
      points = candidate;
      const [, first, last] = candidate;
      if (first && last && grid.isFree(first, last)) break;
    }
    return {
      points,
      step,
      side,
      isClear: beside.every((box) => side * edge(box, side) <= reach),
      score: points ? grid.crossings(points) * 8 + step : Infinity,
      claim() {
        grid.claim(start, port, out);
        grid.claim(end, port, into);
      },
    };
  };

  // Lines down and to the right pass on their left, so that those of both directions don't meet.
  const preferred = attempt(turn > 0 !== isLevel ? 1 : -1);
  const other = attempt(preferred.side === 1 ? -1 : 1);
  const isOtherBetter =
    other.isClear === preferred.isClear ? other.score < preferred.score : other.isClear;
  const [better, worse] = isOtherBetter ? [other, preferred] : [preferred, other];
  const { points, step, side, claim } = better.points ? better : worse;
  if (!points) return undefined;
  claim();
  if (step > mostSteps) grid.squeezed++;
  const [, from = onLine, to = onLine] = points;
  const label = isLevel
    ? { from, to, normal: onLine, lean: 0, room: wideLabel }
    : { from, to, normal: { x: side, y: 0 }, lean: 30, room: narrowLabel };
  return { points, label };
}
