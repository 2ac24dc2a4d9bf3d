import type { Box } from '../../layout/records';
import { directionTo, type Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';
import { hits, isNear, type FormedBox } from './outlines';
import { titleInset, titleTop, type BoundaryBox } from './place';
import type { RelRoute } from './rel-routes';

/** Where along a piece of its line a label may stand, the best first. */
const shares = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8, 0.1, 0.9];
const lineGap = 2;
/** As wide as that, lines count as taken. */
const lineWidth = 12;
/** A label with a limited lean may reach that far over its line. */
const leanOverlap = 14;
const titleClearance = 4;
/** Between a boundary's title and what lies in it. */
const titleFoot = 20;

/** What labels should stay clear of: shapes, arrowheads, titles, other labels and the lines of other relations. */
export class TakenArea {
  private readonly boxes: Readonly<Box>[] = [];
  private readonly lines: readonly {
    readonly route: RelRoute;
    readonly from: Point;
    readonly to: Point;
  }[];

  constructor(routes: readonly RelRoute[]) {
    this.lines = routes.flatMap((route) =>
      piecesOf(route).map(([from, to]) => ({ route, from, to })),
    );
  }

  add({ x, y, w, h }: Readonly<Box>): void {
    // Thousands of these are compared: objects of one form are read much faster.
    this.boxes.push({ x, y, w, h });
  }

  /** How much of a box there is taken already, for the label of that route; counted only up to `limit`. */
  overlap(spot: Readonly<Box>, own: RelRoute, limit: number): number {
    const { x, y, w, h } = spot;
    let area = 0;
    for (const box of this.boxes) {
      const width = (box.w + w) / 2 - Math.abs(box.x - x);
      const height = (box.h + h) / 2 - Math.abs(box.y - y);
      if (width > 0 && height > 0) area += Math.min(width, w, box.w) * Math.min(height, h, box.h);
      if (area >= limit) return area;
    }
    for (const { route, from, to } of this.lines) {
      if (route === own || !isNear(spot, from, to)) continue;
      area += lineWidth * lengthInside(spot, from, to);
      if (area >= limit) return area;
    }
    return area;
  }
}

const piecesOf = ({ points }: RelRoute): readonly (readonly [Point, Point])[] =>
  points.flatMap((to, index) => {
    const from = points[index - 1];
    return from ? [[from, to] as const] : [];
  });

function lengthInside(box: Readonly<Box>, from: Point, to: Point): number {
  const entry = segmentEntry(box, from, to);
  if (entry === Infinity) return 0;
  const share = 1 - entry - segmentEntry(box, to, from);
  return Math.hypot(to.x - from.x, to.y - from.y) * Math.max(0, share);
}

/** All places for the middle of a label, the best first: where its route wants it, beside its line, then on other pieces. */
function* placesFor(route: RelRoute, w: number, h: number): Generator<Point> {
  const { from, to, normal, lean } = route.label;
  const reachTo = ({ x, y }: Point) => (Math.abs(x) * w + Math.abs(y) * h) / 2 + lineGap;
  const along = function* (start: Point, end: Point, aside: Point, distance: number) {
    for (const share of shares) {
      yield {
        x: start.x + (end.x - start.x) * share + aside.x * distance,
        y: start.y + (end.y - start.y) * share + aside.y * distance,
      };
    }
  };
  const reach = reachTo(normal);
  const distance = lean > 0 ? Math.max(0, Math.min(lean, reach - leanOverlap)) : reach;
  yield* along(from, to, normal, distance);
  if (route.points.length === 0) return;
  const way = directionTo(from, to);
  const left = { x: way.y, y: -way.x };
  for (const side of [1, -1]) yield* along(from, to, left, side * reachTo(left));
  for (const [start, end] of piecesOf(route)) yield* along(start, end, left, 0);
}

/** Finds the place for a label that covers least; moved as the author wishes, unless that is worse. */
export function labelSpot(
  route: RelRoute,
  w: number,
  h: number,
  wish: Point,
  taken: TakenArea | undefined,
): { readonly spot: Readonly<Box>; readonly overlap: number } {
  const here = { x: 0, y: 0 };
  const isMoved = wish.x !== 0 || wish.y !== 0;
  let best = { spot: { ...here, w, h }, overlap: Infinity };
  for (const offset of isMoved ? [wish, here] : [here]) {
    for (const { x, y } of placesFor(route, w, h)) {
      const spot = { x: x + offset.x, y: y + offset.y, w, h };
      const overlap = taken?.overlap(spot, route, best.overlap) ?? 0;
      if (overlap < best.overlap) best = { spot, overlap };
      if (overlap === 0) return best;
    }
  }
  return best;
}

/** Moves the title of a boundary to its left, its middle or its right: wherever the fewest relations run through it. */
export function placeTitle(box: BoundaryBox, routes: readonly RelRoute[]): Readonly<Box> {
  const height = box.head - titleTop - titleFoot;
  const [left, top] = [box.x - box.w / 2, box.y - box.h / 2];
  const spotAt = (x: number): Readonly<Box> => ({
    x: left + x + box.headWidth / 2,
    y: top + titleTop + height / 2,
    w: box.headWidth,
    h: height,
  });
  let fewest = Infinity;
  let best = titleInset;
  for (const x of [titleInset, (box.w - box.headWidth) / 2, box.w - titleInset - box.headWidth]) {
    const spot = spotAt(x);
    const band: FormedBox = {
      ...spot,
      w: spot.w + 2 * titleClearance,
      h: spot.h + 2 * titleClearance,
      form: 'rect',
    };
    const crossing = routes.filter(({ points }) => hits(band, points)).length;
    if (crossing < fewest) {
      fewest = crossing;
      best = x;
    }
    if (fewest === 0) break;
  }
  box.title = { x: best, isCrossed: fewest > 0 };
  return spotAt(best);
}
