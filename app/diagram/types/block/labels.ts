import type { Box } from '../../layout/records';
import { stepsBetween, type Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';
import type { GridCell } from './cells';
import type { Siblings } from './grid';
import type { EdgeRoute, Piece } from './records';

const labelPadding = 8;
const labelSpacing = 4;
/** Kept free for arrowheads at both ends of the piece on which a label stands. */
const endRoom = 10;
const labelSpots = [0.5, 0.3, 0.7, 0.15, 0.85];
/** Between a line that passes by and the blocks beside it. */
const laneRoom = 12;

export const nowhere: Piece = [
  { x: 0, y: 0 },
  { x: 0, y: 0 },
];

/** The straight pieces of a way. */
export const piecesOf = (points: readonly Point[]): readonly Piece[] =>
  points.slice(1).map((end, index) => [points[index] ?? end, end]);

const isUpright = ([start, end]: Piece) => start.x === end.x;
const isLevel = ([start, end]: Piece) => start.y === end.y;

const labelBox = ({ x, y, label }: EdgeRoute): Box => ({
  x,
  y,
  w: label.width + labelPadding,
  h: label.height,
});

const overlap = (one: Box, other: Box) =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2;

function hitsBlock(route: EdgeRoute, obstacles: readonly GridCell[]): boolean {
  const box = labelBox(route);
  return obstacles.some(
    (block) => block !== route.from && block !== route.to && overlap(box, block.drawn),
  );
}

/** What a line keeps free on both sides for its label, beside a level piece and beside an upright one. */
export const roomBeside = ({ label }: EdgeRoute): { readonly x: number; readonly y: number } => ({
  x: Math.max(laneRoom, (label.width + labelPadding) / 2 + labelSpacing),
  y: Math.max(laneRoom, label.height / 2 + labelSpacing),
});

/** Whether a line between other blocks runs under the label. */
function hitsLine(route: EdgeRoute, routes: readonly EdgeRoute[]): boolean {
  const box = labelBox(route);
  return routes.some(
    ({ pair, points }) =>
      pair !== route.pair &&
      points.some((to, at) => at > 0 && segmentEntry(box, points[at - 1] ?? to, to) <= 1),
  );
}

/** Puts the label on the longest piece of its edge, where it covers no other block and best no other edge. */
export function placeLabel(
  route: EdgeRoute,
  obstacles: readonly GridCell[],
  routes: readonly EdgeRoute[],
): void {
  const longest = piecesOf(route.points).reduce(
    (best, piece) => (stepsBetween(...piece) > stepsBetween(...best) ? piece : best),
    nowhere,
  );
  route.piece = betweenSiblings(longest, route.siblings);
  if (route.label.width === 0) return standAt(route, 0.5);
  let free: number | undefined;
  const clear = labelSpots.find((share) => {
    standAt(route, share);
    if (hitsBlock(route, obstacles)) return false;
    free ??= share;
    return !hitsLine(route, routes);
  });
  standAt(route, clear ?? free ?? 0.5);
}

function standAt(route: EdgeRoute, share: number): void {
  const [start, end] = route.piece;
  route.x = start.x + (end.x - start.x) * share;
  route.y = start.y + (end.y - start.y) * share;
}

/** The part of a straight piece outside the containers that it leaves and enters. */
function betweenSiblings(piece: Piece, siblings: Siblings | undefined): Piece {
  if (!siblings || isUpright(piece) === isLevel(piece)) return piece;
  const [axis, size] = isUpright(piece) ? (['y', 'h'] as const) : (['x', 'w'] as const);
  const { first, last } = siblings;
  const [before, after] = first[axis] <= last[axis] ? [first, last] : [last, first];
  const from = before[axis] + before[size] / 2;
  const to = after[axis] - after[size] / 2;
  if (to <= from) return piece;
  const moved = (point: Point) => ({
    ...point,
    [axis]: Math.max(from, Math.min(point[axis], to)),
  });
  const [start, end] = [moved(piece[0]), moved(piece[1])];
  return start[axis] === end[axis] ? piece : [start, end];
}

/**
 * Puts the labels of edges between the same two blocks one behind the other where they would cover each other. The
 * shortfall is the length that the edges lack for their labels and arrows.
 */
export function spreadLabels(
  pair: readonly EdgeRoute[],
  obstacles: readonly GridCell[],
): { readonly isVertical: boolean; readonly shortfall: number } {
  const isVertical = pair.every(({ piece }) => isUpright(piece));
  if (!isVertical && !pair.every(({ piece }) => isLevel(piece))) {
    const shortfall = pair.reduce((most, route) => Math.max(most, slantedShortfall(route)), 0);
    return { isVertical: true, shortfall };
  }
  const axis = isVertical ? 'y' : 'x';
  let from = -Infinity;
  let to = Infinity;
  for (const { piece } of pair) {
    from = Math.max(from, Math.min(piece[0][axis], piece[1][axis]));
    to = Math.min(to, Math.max(piece[0][axis], piece[1][axis]));
  }
  const labelled = pair.filter(({ label }) => label.width > 0);
  const lengths = labelled.map((route) => labelBox(route)[isVertical ? 'h' : 'w']);
  const isCrowded = labelled.some((route, index) =>
    labelled.slice(0, index).some((other) => overlap(labelBox(route), labelBox(other))),
  );
  const needed = isCrowded
    ? lengths.reduce((total, length) => total + length + labelSpacing, -labelSpacing)
    : lengths.reduce((longest, length) => Math.max(longest, length), 0);
  const shortfall = needed + 2 * endRoom - (to - from);
  if (shortfall > 0 || !isCrowded) return { isVertical, shortfall };

  const before = labelled.map((route) => route[axis]);
  let at = (from + to - needed) / 2;
  for (const [index, route] of labelled.entries()) {
    const length = lengths[index] ?? 0;
    route[axis] = at + length / 2;
    at += length + labelSpacing;
  }
  if (labelled.some((route) => hitsBlock(route, obstacles))) {
    for (const [index, route] of labelled.entries()) route[axis] = before[index] ?? 0;
  }
  return { isVertical, shortfall: 0 };
}

/** A slanted edge needs the height of its label between the rows. */
function slantedShortfall({ piece, label }: EdgeRoute): number {
  if (isUpright(piece) || isLevel(piece)) return 0;
  const [start, end] = piece;
  return label.height + endRoom - Math.abs(end.y - start.y);
}
