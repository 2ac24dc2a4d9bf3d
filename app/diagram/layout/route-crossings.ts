import type { Box, CompoundEdge, CompoundNode, LayoutOptions } from './records';
import { piecesOf } from './route-pieces';
import type { Piece } from './route-pieces';
import type { Point } from './route-points';

/** Edges may cross this near to a node that they share. */
const roomAroundNode = 24;
const sameLine = 0.5;

/** An edge, and how far it runs straight along an axis from each of its ends. */
interface Line {
  readonly edge: CompoundEdge;
  readonly firstRun: Run;
  readonly lastRun: Run;
}

type Run = readonly [from: Point, to: Point];

/** A piece of a line from its left end to its right one. */
interface Stroke {
  readonly line: Line;
  readonly piece: Piece;
  readonly left: Point;
  readonly right: Point;
  readonly top: number;
  readonly bottom: number;
  /** The first band in which it lies. */
  band: number;
}

/**
 * Counts how often the edges will cross as they are drawn. Crossings right at a node that both edges share don't count:
 * every drawing has them.
 */
export function countRouteCrossings(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  curves: Pick<LayoutOptions, 'tracks' | 'straight'>,
): number {
  const strokes = edges.flatMap((edge) => strokesOf(edge, curves));
  let crossings = 0;
  for (const [band, inBand] of bandsOf(strokes).entries()) {
    inBand.sort((one, other) => one.left.x - other.left.x);
    for (const [at, stroke] of inBand.entries()) {
      for (let next = at + 1; next < inBand.length; next++) {
        const other = inBand[next];
        if (!other || other.left.x > stroke.right.x) break;
        if (stroke.line === other.line || Math.max(stroke.band, other.band) !== band) continue;
        if (stroke.bottom < other.top || other.bottom < stroke.top) continue;
        const point = crossingOf(stroke, other);
        if (point && !isExcused(stroke, other, point, nodes)) crossings++;
      }
    }
  }
  return crossings;
}

function strokesOf(edge: CompoundEdge, curves: Pick<LayoutOptions, 'tracks' | 'straight'>) {
  const { route: points } = edge;
  if (edge.src === edge.dst || points.length < 2) return [];
  const line = { edge, firstRun: runOf(points), lastRun: runOf(points.toReversed()) };
  return piecesOf(points, curves).map((piece): Stroke => {
    const { from, to } = piece;
    const [left, right] = from.x <= to.x ? [from, to] : [to, from];
    const top = Math.min(from.y, to.y);
    return { line, piece, left, right, top, bottom: Math.max(from.y, to.y), band: 0 };
  });
}

/** From the first point to the last one that lies with all between on one line along an axis. */
function runOf(points: readonly Point[]): Run {
  const [first = { x: 0, y: 0 }, ...rest] = points;
  const turn = (axis: 'x' | 'y') => {
    const at = rest.findIndex((point) => Math.abs(point[axis] - first[axis]) > sameLine);
    return at < 0 ? rest.length : at;
  };
  return [first, points[Math.max(turn('x'), turn('y'))] ?? first];
}

/** The strokes by bands of equal height; a stroke is in every band that it touches. */
function bandsOf(strokes: readonly Stroke[]): readonly Stroke[][] {
  const count = Math.max(1, Math.round(Math.sqrt(strokes.length)));
  let top = Infinity;
  let bottom = -Infinity;
  for (const stroke of strokes) {
    top = Math.min(top, stroke.top);
    bottom = Math.max(bottom, stroke.bottom);
  }
  const bands = Array.from({ length: count }, (): Stroke[] => []);
  const bandAt = (y: number) =>
    bottom > top ? Math.min(count - 1, Math.floor(((y - top) * count) / (bottom - top))) : 0;
  for (const stroke of strokes) {
    stroke.band = bandAt(stroke.top);
    const last = bandAt(stroke.bottom);
    for (let band = stroke.band; band <= last; band++) bands[band]?.push(stroke);
  }
  return bands;
}

/** Above 0 when a point lies on one side of the line through a stroke. */
const sideOf = ({ left, right }: Stroke, { x, y }: Point) =>
  (right.x - left.x) * (y - left.y) - (right.y - left.y) * (x - left.x);

function crossingOf(one: Stroke, other: Stroke): Point | undefined {
  const left = sideOf(other, one.left);
  const right = sideOf(other, one.right);
  if (left > 0 === right > 0) return undefined;
  if (sideOf(one, other.left) > 0 === sideOf(one, other.right) > 0) return undefined;
  const share = left / (left - right);
  return {
    x: one.left.x + (one.right.x - one.left.x) * share,
    y: one.left.y + (one.right.y - one.left.y) * share,
  };
}

function isExcused(one: Stroke, other: Stroke, point: Point, nodes: readonly CompoundNode[]) {
  return endsOf(one).some((end) =>
    endsOf(other).some((otherEnd) => {
      if (end.node !== otherEnd.node) return false;
      const node = nodes[end.node];
      return (
        (end.isHere && otherEnd.isHere) ||
        (node !== undefined && isAtBox(point, node)) ||
        (isOnRun(point, end.run) && isOnRun(point, otherEnd.run))
      );
    }),
  );
}

const endsOf = ({ line: { edge, firstRun, lastRun }, piece }: Stroke) => [
  { node: edge.src, run: firstRun, isHere: piece.isFirst },
  { node: edge.dst, run: lastRun, isHere: piece.isLast },
];

const isAtBox = (point: Point, { x, y, w, h }: Box) =>
  Math.abs(point.x - x) <= w / 2 + roomAroundNode &&
  Math.abs(point.y - y) <= h / 2 + roomAroundNode;

const isOnRun = ({ x, y }: Point, [from, to]: Run) =>
  x >= Math.min(from.x, to.x) - sameLine &&
  x <= Math.max(from.x, to.x) + sameLine &&
  y >= Math.min(from.y, to.y) - sameLine &&
  y <= Math.max(from.y, to.y) + sameLine;
