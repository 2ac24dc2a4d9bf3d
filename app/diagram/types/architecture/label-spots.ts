import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Point } from '../../layout/route-points';
import type { ArchitectureEdge } from './model';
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

interface EdgeLabelSpot extends Point {
  readonly label: LabelLayout;
}

/** The middles of the edges' labels, each on a piece of line that its edge has for itself. */
export function edgeLabelSpots(
  routes: readonly EdgeRoute[],
  labels: ReadonlyMap<ArchitectureEdge, LabelLayout>,
): ReadonlyMap<EdgeRoute, EdgeLabelSpot> {
  const joined = new Map<string, EdgeRoute[]>();
  for (const route of routes) {
    for (const { id } of [route.edge.left, route.edge.right]) {
      const known = joined.get(id);
      if (known) known.push(route);
      else joined.set(id, [route]);
    }
  }
  const spots = new Map<EdgeRoute, EdgeLabelSpot>();
  for (const route of routes) {
    const label = labels.get(route.edge);
    if (!label?.width) continue;
    const others = [route.edge.left, route.edge.right]
      .flatMap(({ id }) => joined.get(id) ?? [])
      .filter((other) => other !== route)
      .flatMap(({ points }) => piecesOf(points));
    const pieces = piecesOf(route.points);
    const own = pieces.flatMap((piece) => ownParts(piece, others));
    spots.set(route, { label, ...edgeLabelSpot(route, own.length > 0 ? own : pieces, label) });
  }
  return spots;
}

/** What others leave of a piece that they partly run on. */
function ownParts(piece: Piece, others: readonly Piece[]): readonly Piece[] {
  const [along, across] = isUpright(piece) ? (['y', 'x'] as const) : (['x', 'y'] as const);
  const place = piece[0][across];
  const reach = ([from, to]: Piece) =>
    from[along] < to[along] ? [from[along], to[along]] : [to[along], from[along]];
  let parts = [reach(piece)];
  for (const other of others) {
    if (isUpright(other) !== isUpright(piece) || Math.abs(other[0][across] - place) > 1) continue;
    const [start = 0, end = 0] = reach(other);
    parts = parts
      .flatMap(([low = 0, high = 0]) => [
        [low, Math.min(high, start)],
        [Math.max(low, end), high],
      ])
      .filter(([low = 0, high = 0]) => high - low > 1);
  }
  const at = (end: number): Point => ({ ...piece[0], [along]: end });
  return parts.map(([low = 0, high = 0]): Piece => [at(low), at(high)]);
}

function edgeLabelSpot(
  { start, end }: EdgeRoute,
  pieces: readonly Piece[],
  label: LabelLayout,
): Point {
  const width = label.width + labelPadding;
  // A level piece is best, if one is long enough.
  const level = longest(pieces.filter((piece) => !isUpright(piece)));
  const piece = level && lengthOf(level) >= width ? level : longest(pieces);
  if (!piece) return start;
  const [from, to] = piece;
  let spot: Point = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  for (const { x, y, dx, box } of [start, end]) {
    // Beside a service stands only its tile: the name below it may be wider.
    const left = dx < 0 && spot.y === y ? x : box.left;
    const right = dx > 0 && spot.y === y ? x : box.right;
    spot = movedOff({ ...box, left, right }, spot, width, label.height, isUpright(piece));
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
