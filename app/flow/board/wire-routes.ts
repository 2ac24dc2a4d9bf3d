import type { LinkRecord, NodeRecord } from '../song/song-records';
import { nodeX, nodeY, type BoardPlaces, type Point } from './board-places';

/** A wire's way: one curve, bent by the two points in its middle. */
interface WireRoute {
  readonly points: readonly [start: Point, bend: Point, bend: Point, end: Point];
  /** It leaves its node sideways, and not up or down. */
  readonly isFlat: boolean;
  /** Where its sign stands. */
  readonly mid: Point;
}

/** How much room a wire's sign needs around its middle. */
export const signReach = 9;

interface WiredBoard {
  readonly nodes: readonly Pick<NodeRecord, 'id' | 'x' | 'y'>[];
  readonly links: readonly Pick<LinkRecord, 'a' | 'b'>[];
}

/** Null for a link whose node is gone. */
export function wireRoute(
  places: BoardPlaces,
  { nodes, links }: WiredBoard,
  { a, b }: Pick<LinkRecord, 'a' | 'b'>,
): WireRoute | null {
  const from = nodes.find(({ id }) => id === a);
  const to = nodes.find(({ id }) => id === b);
  if (!from || !to) return null;
  const [xa, ya, xb, yb] = [
    nodeX(places, from),
    nodeY(places, from),
    nodeX(places, to),
    nodeY(places, to),
  ];
  // Two wires between the same nodes run side by side.
  const isPair = links.some((link) => link.a === b && link.b === a);
  const aside = isPair ? (a < b ? -8 : 8) : 0;
  const { radius } = places;
  const isFlat = Math.abs(xb - xa) > 2 * radius + 30;
  const direction = Math.sign(isFlat ? xb - xa : yb - ya) || 1;
  const start = (isFlat ? xa : ya) + direction * (radius + 6);
  const end = (isFlat ? xb : yb) - direction * (radius + 10);
  const middle = Math.round((start + end) / 20) * 10 + aside;
  const points: WireRoute['points'] = isFlat
    ? [
        { x: start, y: ya + aside },
        { x: middle, y: ya + aside },
        { x: middle, y: yb + aside },
        { x: end, y: yb + aside },
      ]
    : [
        { x: xa + aside, y: start },
        { x: xa + aside, y: middle },
        { x: xb + aside, y: middle },
        { x: xb + aside, y: end },
      ];
  const [, bend, lastBend] = points;
  const mid = { x: (bend.x + lastBend.x) / 2, y: (bend.y + lastBend.y) / 2 };
  return { points, isFlat, mid };
}

/** A point of the wire, from 0 at its start to 1 at its end. */
export function pointOfWire(
  { points: [start, bend, lastBend, end] }: WireRoute,
  share: number,
): Point {
  const rest = 1 - share;
  const weights = [
    rest ** 3,
    3 * rest * rest * share,
    3 * rest * share * share,
    share ** 3,
  ] as const;
  const sum = (read: (point: Point) => number) =>
    weights[0] * read(start) +
    weights[1] * read(bend) +
    weights[2] * read(lastBend) +
    weights[3] * read(end);
  return { x: sum(({ x }) => x), y: sum(({ y }) => y) };
}

/** The wire's direction in its middle, in radians. */
export const wireAngle = ({ points: [start, bend, lastBend, end] }: WireRoute): number =>
  Math.atan2(end.y - start.y + lastBend.y - bend.y, end.x - start.x + lastBend.x - bend.x);
