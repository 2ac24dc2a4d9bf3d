import type { Box, CompoundEdge, LayoutSize, Route } from '../../layout/records';
import { stepsBetween, type Point } from '../../layout/route-points';
import { turnedPoint } from './columns';
import type { Lane, LaneGraph, LaneLink } from './lane-graph';
import { Obstacles } from './obstacles';

/** Where a lane lies among the others. */
export interface LaneBorders {
  readonly lane: Lane;
  readonly start: number;
  readonly end: number;
  readonly margin: number;
}

export interface CornerRoutes {
  /** The edges that got such a way. */
  readonly bent: ReadonlySet<LaneLink>;
  /** The lanes along whose border one of them runs. */
  readonly widened: ReadonlySet<Lane>;
  readonly work: number;
}

/** Beyond this, no edge gets another way. */
const mostWork = 2_000_000;
/** Beyond this, only the shortest ways are tried, and the layout isn't done again for them. */
export const mostRefinedWork = mostWork / 8;

const corridorBase = 14;
const closestCorridor = 6;
const itemMargin = 4;
const cornerLength = 20;
const turnBeforeEnd = 16;

/**
 * Leads edges between lanes around one corner, or along a border, where nothing stands in their way. The others keep their
 * way through the ranks.
 */
export function routeAroundCorners(
  graph: LaneGraph,
  edges: readonly CompoundEdge[],
  borders: readonly LaneBorders[],
  size: LayoutSize,
): CornerRoutes {
  const { areRows, items, links } = graph;
  const bent = new Set<LaneLink>();
  const widened = new Set<Lane>();
  const pointCount = edges.reduce((sum, { route }) => sum + route.length / 3, 0);
  const work = links.length * (items.length + edges.length + pointCount);
  if (work > mostWork) return { bent, widened, work };

  const obstacles = new Obstacles(graph, edges, size);
  const accept = (points: readonly Point[], link: LaneLink, clearance: number): boolean => {
    if (!obstacles.isFree(points, link, clearance)) return false;
    const label = link.labelW > 0 ? obstacles.labelPlace(points, link) : points[0];
    if (!label) return false;
    const { edge } = link;
    const placed = withCornerPoints(points).map((point) => turnedPoint(point, areRows));
    edge.route = toRoute(placed);
    const place = turnedPoint(label, areRows);
    edge.labelX = place.x;
    edge.labelY = place.y;
    obstacles.update(edge);
    bent.add(link);
    return true;
  };

  for (const link of links) {
    const { upper, lower, isReversed } = link;
    const from = obstacles.boxOf(isReversed ? lower : upper);
    const to = obstacles.boxOf(isReversed ? upper : lower);
    if (upper.lane === lower.lane || Math.abs(from.x - to.x) < 1) continue;
    if (waysAroundCorner(from, to).some((way) => accept(way, link, 2))) continue;
    if (work > mostRefinedWork) continue;

    const endLanes = [Math.max(upper.lane, lower.lane), Math.min(upper.lane, lower.lane)];
    const found = endLanes
      .flatMap((place) => waysAlongBorders(from, to, borders[place]))
      .map((way) => ({ ...way, cost: obstacles.costOf(way.points, link) }))
      .toSorted((one, other) => one.cost - other.cost)
      .find(({ points }) => accept(points, link, 1));
    if (found) widened.add(found.lane);
  }
  return { bent, widened, work };
}

/** Out of the side and along the lanes, or along them first. */
function waysAroundCorner(from: Readonly<Box>, to: Readonly<Box>): readonly (readonly Point[])[] {
  const right = Math.sign(to.x - from.x);
  const down = Math.sign(to.y - from.y);
  return [
    [
      { x: from.x + (right * from.w) / 2, y: from.y },
      { x: to.x, y: from.y },
      { x: to.x, y: to.y - (down * to.h) / 2 },
    ],
    [
      { x: from.x, y: from.y + (down * from.h) / 2 },
      { x: from.x, y: to.y },
      { x: to.x - (right * to.w) / 2, y: to.y },
    ],
  ];
}

/** Out of the side to a border of the lane, along it, and back to the other end. */
function waysAlongBorders(
  from: Readonly<Box>,
  to: Readonly<Box>,
  borders: LaneBorders | undefined,
): readonly { readonly lane: Lane; readonly points: readonly Point[] }[] {
  if (!borders) return [];
  const { lane, start, end, margin } = borders;
  const distance = Math.max(margin - corridorBase, Math.min(margin / 2, closestCorridor));
  return [start + distance, end - distance]
    .filter((x) => [from, to].every((box) => Math.abs(x - box.x) >= box.w / 2 + itemMargin))
    .flatMap((x) => {
      const start = [
        { x: from.x + (Math.sign(x - from.x) * from.w) / 2, y: from.y },
        { x, y: from.y },
      ];
      const intoSide = [
        { x, y: to.y },
        { x: to.x + (Math.sign(x - to.x) * to.w) / 2, y: to.y },
      ];
      // Where other edges leave from that side, the way ends before it or behind it.
      const intoEnds = [1, -1].map((down) => {
        const border = to.y + (down * to.h) / 2;
        const y = border + down * turnBeforeEnd;
        return [
          { x, y },
          { x: to.x, y },
          { x: to.x, y: border },
        ];
      });
      return [intoSide, ...intoEnds].map((end) => ({ lane, points: [...start, ...end] }));
    });
}

/** Adds points around the corners, so that these are rounded off close to them. */
function withCornerPoints(points: readonly Point[]): readonly Point[] {
  const all: Point[] = [];
  for (const [at, point] of points.entries()) {
    all.push(point);
    const next = points[at + 1];
    if (!next) continue;
    const startsAtCorner = at > 0;
    const endsAtCorner = at < points.length - 2;
    const length = stepsBetween(point, next);
    const cornerCount = Number(startsAtCorner) + Number(endsAtCorner);
    if (length <= cornerCount * cornerLength + 1) continue;
    const step = {
      x: Math.sign(next.x - point.x) * cornerLength,
      y: Math.sign(next.y - point.y) * cornerLength,
    };
    if (startsAtCorner) all.push({ x: point.x + step.x, y: point.y + step.y });
    if (endsAtCorner) all.push({ x: next.x - step.x, y: next.y - step.y });
  }
  return all;
}

/** Each point takes the axis of the piece that ends there, the first one that of the piece that begins there. */
const toRoute = (points: readonly Point[]): Route =>
  points.flatMap((point, at) => {
    const other = points[at - 1] ?? points[at + 1] ?? point;
    return [point.x, point.y, Math.abs(other.x - point.x) > Math.abs(other.y - point.y) ? 1 : 0];
  });
