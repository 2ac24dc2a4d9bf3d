import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Point } from '../../layout/route-points';
import type { EdgeRoute } from './routes';
import type { Bounds, PlacedGroup } from './sizes';

const labelPadding = 8;
const besideBox = 4;
const titleLeft = 10;
const crossingRoom = 6;
const borderRoom = 4;
const titleBand = 12;

export type Piece = readonly [from: Point, to: Point];

const lengthOf = ([from, to]: Piece) => Math.abs(to.x - from.x) + Math.abs(to.y - from.y);
const isUpright = ([from, to]: Piece) => Math.abs(to.x - from.x) < Math.abs(to.y - from.y);

const piecesOf = (points: readonly Point[]) =>
  points.flatMap((to, index): Piece[] => {
    const from = points[index - 1];
    return from ? [[from, to]] : [];
  });

const longest = (pieces: readonly Piece[]) =>
  pieces.reduce<Piece | undefined>(
    (best, piece) => (best && lengthOf(best) >= lengthOf(piece) ? best : piece),
    undefined,
  );

/** The pieces of edges that may run through the titles of groups. */
export const uprightPieces = (routes: readonly EdgeRoute[]): readonly Piece[] =>
  routes.flatMap(({ points }) => piecesOf(points)).filter(isUpright);

/** The middle of an edge's label: on a level piece that is long enough for it, if there is one, and off both ends. */
export function edgeLabelSpot({ points, start, end }: EdgeRoute, label: LabelLayout): Point {
  const pieces = piecesOf(points);
  const width = label.width + labelPadding;
  const level = longest(pieces.filter((piece) => !isUpright(piece)));
  const piece = level && lengthOf(level) >= width ? level : longest(pieces);
  if (!piece) return start;
  const [from, to] = piece;
  let spot: Point = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  for (const { box } of [start, end]) {
    spot = movedOff(box, spot, width, label.height, isUpright(piece));
  }
  return spot;
}

/** Moves a label that lies on a box off its line, to the side on which most of it stands. */
function movedOff(
  { left, top, right, bottom }: Bounds,
  { x, y }: Point,
  width: number,
  height: number,
  sideways: boolean,
): Point {
  const isOff =
    x + width / 2 <= left ||
    x - width / 2 >= right ||
    y + height / 2 <= top ||
    y - height / 2 >= bottom;
  if (isOff) return { x, y };
  if (sideways) {
    const isRight = x >= (left + right) / 2;
    return { x: isRight ? right + besideBox + width / 2 : left - besideBox - width / 2, y };
  }
  const isBelow = y >= (top + bottom) / 2;
  return { x, y: isBelow ? bottom + besideBox + height / 2 : top - besideBox - height / 2 };
}

/**
 * The left end of a group's title, at the first place on its upper border between the edges that cross it. Without such a
 * place an edge runs through the title, and `missing` is how much wider the group must be for one.
 */
export function groupTitleSpot(
  { bounds, titleBlock }: PlacedGroup,
  uprights: readonly Piece[],
): { readonly left: number; readonly missing: number } {
  const { left, top, right } = bounds;
  const bottom = top + titleBlock.height + titleBand;
  const crossings = uprights
    .filter(([from, to]) => Math.min(from.y, to.y) < bottom && Math.max(from.y, to.y) > top)
    .map(([{ x }]) => x)
    .filter((x) => x > left && x < right)
    .sort((one, other) => one - other);
  let start = left + titleLeft;
  for (const x of crossings) {
    if (x - crossingRoom - start >= titleBlock.width) break;
    start = x + crossingRoom;
  }
  const end = start + titleBlock.width;
  return end <= right - borderRoom
    ? { left: start, missing: 0 }
    : { left: left + titleLeft, missing: Math.ceil(end + titleLeft - right) };
}
