import { mostOverhang } from '../../layout/edge-routes';
import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import type { InnerGroup, StraightEdge } from './lane-graph';
import type { RankBand } from './rank-bands';
import type { Chain, Spot } from './spots';

/** Turns a place among columns into one in the drawing. */
export type Placing = (x: number, y: number) => Point;

/**
 * Leads an edge from item to item, through the room that it has in the ranks between. It crosses the borders of groups
 * straight on.
 */
export function routeThroughRanks(
  { link, stops, label, startX, endX }: Chain,
  bands: readonly RankBand[],
  bordersOf: (group: InnerGroup) => { readonly entry: number; readonly exit: number },
  place: Placing,
  axis: 0 | 1,
) {
  const { edge, upper, lower, isReversed } = link;
  const points: Point[] = [];
  for (const [at, stop] of stops.entries()) {
    const { rank, room } = stop;
    const { start = 0, length = 0, spots = [] } = bands[rank] ?? {};
    const next = stops[at + 1];
    const previous = stops[at - 1];
    const x = !previous ? startX : !next ? endX : stop.x;
    for (const group of groupsAround(room.group, previous?.room.group).toReversed()) {
      if (previous && group.first === rank) points.push(place(x, bordersOf(group).entry));
    }
    if (previous && next) {
      points.push(place(x, start), place(x, start + length));
    } else if (next) {
      const height = heightBetween(spots, x, next.x);
      points.push(place(x, start + (length + upper.h) / 2));
      if (height > upper.h + 2 * mostOverhang) points.push(place(x, start + (length + height) / 2));
    } else if (previous) {
      const height = heightBetween(spots, x, previous.x);
      if (height > lower.h + 2 * mostOverhang) points.push(place(x, start + (length - height) / 2));
      points.push(place(x, start + (length - lower.h) / 2));
    }
    for (const group of groupsAround(room.group, next?.room.group)) {
      if (next && group.last === rank) points.push(place(x, bordersOf(group).exit));
    }
  }
  if (isReversed) points.reverse();
  edge.route = points.map(({ x, y }) => ({ x, y, axis }));
  const { start = 0, length = 0 } = bands[label?.rank ?? -1] ?? {};
  const middle = label ? place(label.x, start + length / 2) : between(points[0], points.at(-1));
  edge.labelX = middle.x;
  edge.labelY = middle.y;
}

/** The height of the highest spot that lies between two places. */
function heightBetween(spots: readonly Spot[], one: number, other: number): number {
  let highest = 0;
  for (const { x, w, h } of spots) {
    const isBetween = x + w / 2 > Math.min(one, other) && x - w / 2 < Math.max(one, other);
    if (isBetween) highest = Math.max(highest, h);
  }
  return highest;
}

/** The groups around one spot but not around another one, from the inside out. */
function groupsAround(group: InnerGroup | undefined, other: InnerGroup | undefined) {
  const shared = new Set<InnerGroup>();
  for (let around = other; around; around = around.around) shared.add(around);
  const groups: InnerGroup[] = [];
  for (let around = group; around && !shared.has(around); around = around.around) {
    groups.push(around);
  }
  return groups;
}

/** Draws a straight line between what isn't in the ranks: lanes, and groups that hold something. */
export function connectBoxes({ edge, from, to }: StraightEdge): void {
  const start = boxBorderPoint(from, to);
  const end = boxBorderPoint(to, from);
  const axis = Math.abs(end.x - start.x) > Math.abs(end.y - start.y) ? 1 : 0;
  edge.route = [start, end].map(({ x, y }) => ({ x, y, axis }));
  const middle = between(start, end);
  edge.labelX = middle.x;
  edge.labelY = middle.y;
}

const between = (one: Point = { x: 0, y: 0 }, other: Point = one): Point => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
});

/** Where a line to the middle of another box leaves a box; the closest place of its border when that one lies inside. */
function boxBorderPoint(box: Readonly<Box>, other: Readonly<Box>): Point {
  const dx = other.x - box.x;
  const dy = other.y - box.y;
  const halfWidth = Math.max(box.w / 2, 0.5);
  const halfHeight = Math.max(box.h / 2, 0.5);
  const reach = Math.max(Math.abs(dx) / halfWidth, Math.abs(dy) / halfHeight);
  if (reach >= 1) return { x: box.x + dx / reach, y: box.y + dy / reach };
  return halfWidth - Math.abs(dx) < halfHeight - Math.abs(dy)
    ? { x: box.x + (dx < 0 ? -halfWidth : halfWidth), y: other.y }
    : { x: other.x, y: box.y + (dy < 0 ? -halfHeight : halfHeight) };
}
