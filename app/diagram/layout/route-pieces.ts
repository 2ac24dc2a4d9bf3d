import { curveFactor, curveShares } from './edge-path';
import type { LayoutOptions } from './records';
import { goesOn, isAligned, roundedCorner } from './route-points';
import type { Point, RoundedCorner, RoutePoint } from './route-points';

/** A straight piece of a drawn edge. */
export interface Piece {
  readonly from: Point;
  to: Point;
  /** The piece belongs to the first or the last segment of the route. */
  readonly isFirst: boolean;
  readonly isLast: boolean;
}

const curvePieces = 3;

/** A route as it will be drawn, in straight pieces that are as long as possible. */
export function piecesOf(points: readonly RoutePoint[], curves: Curves): readonly Piece[] {
  const pieces: Piece[] = [];
  let [pen]: readonly (Point | undefined)[] = points;
  for (let at = 1; at < points.length; at++) {
    const isFirst = at === 1;
    const isLast = at === points.length - 1;
    for (const to of drawnTo(points, at, curves)) {
      const previous = pieces.at(-1);
      const isSameSegment = previous?.isFirst === isFirst && previous.isLast === isLast;
      if (isSameSegment && goesOn(previous.from, previous.to, to)) previous.to = to;
      else if (pen) pieces.push({ from: pen, to, isFirst, isLast });
      pen = to;
    }
  }
  return pieces;
}

type Curves = Pick<LayoutOptions, 'tracks' | 'straight'>;

/** The points through which the edge is drawn to `points[at]`, or around it if it is a corner. */
function drawnTo(points: readonly RoutePoint[], at: number, { tracks, straight }: Curves) {
  const from = points[at - 1];
  const to = points[at];
  if (!from || !to) return [];
  const corner = tracks || straight ? undefined : roundedCorner(points, at);
  if (corner) return [corner.start, middleOf(corner), corner.end];
  if (straight || isAligned(from, to)) return [to];
  return tracks ? stepTo(from, to) : curveTo(from, to);
}

const middleOf = ({ start, controls: [one, other], end }: RoundedCorner): Point => ({
  x: (start.x + 3 * one.x + 3 * other.x + end.x) / 8,
  y: (start.y + 3 * one.y + 3 * other.y + end.y) / 8,
});

function stepTo(from: RoutePoint, to: RoutePoint): readonly Point[] {
  const x = (from.x + to.x) / 2;
  const y = (from.y + to.y) / 2;
  return to.axis === 0
    ? [{ x: from.x, y }, { x: to.x, y }, to]
    : [{ x, y: from.y }, { x, y: to.y }, to];
}

function curveTo(from: RoutePoint, to: RoutePoint): readonly Point[] {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const lean = to.axis === 0 ? curveFactor(dx, dy) : curveFactor(dy, dx);
  return Array.from({ length: curvePieces }, (_, at) => {
    const { across, along } = curveShares(lean, (at + 1) / curvePieces);
    const [shareX, shareY] = to.axis === 0 ? [across, along] : [along, across];
    return { x: from.x + dx * shareX, y: from.y + dy * shareY };
  });
}
