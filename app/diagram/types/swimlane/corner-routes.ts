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

interface Way {
  readonly points: readonly Point[];
  /** The lane along whose border it runs. */
  readonly lane?: Lane;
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
/** How much longer a way may be that crosses one edge less: by any length along a border, by this around a group. */
const corridorCost = 1_000_000;
const detourCost = 200;
/** How far from a group edges may pass it. */
const groupDistances = [8, 14];

/**
 * Leads edges between lanes around one corner, along a border or around the groups of others, where nothing stands in their
 * way. The others keep their way through the ranks.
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
  const pointCount = edges.reduce((sum, { route }) => sum + route.length, 0);
  const work = links.length * (items.length + edges.length + pointCount);
  if (work > mostWork) return { bent, widened, work };
  const isRefined = work <= mostRefinedWork;

  const header = graph.lanes[0]?.box.padTop ?? 0;
  const isInLanes = ({ points }: Way) =>
    points.every(
      ({ x, y }) => Math.min(x, size.width - x, y - header, size.height - y) >= itemMargin,
    );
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

    const take = (ways: readonly Way[], crossingCost: number): boolean => {
      const found = ways
        .filter(({ points }) => obstacles.isFree(points, link, 1))
        .map((way) => ({ way, cost: obstacles.costOf(way.points, link, crossingCost) }))
        .toSorted((one, other) => one.cost - other.cost)
        .find(({ way }) => accept(way.points, link, 1));
      if (found?.way.lane) widened.add(found.way.lane);
      return found !== undefined;
    };
    const short = waysAroundCorner(from, to);
    const endLanes = [Math.max(upper.lane, lower.lane), Math.min(upper.lane, lower.lane)];
    const along = isRefined
      ? endLanes.flatMap((place) => waysAlongBorders(from, to, borders[place]))
      : [];
    const bend = (isWanted: (way: Way) => boolean): boolean =>
      short.some((way) => isWanted(way) && accept(way.points, link, 2)) ||
      take(along.filter(isWanted), corridorCost);

    // Groups that have nothing to do with the edge are crossed only where no way leads around them.
    const isClear = ({ points }: Way) => obstacles.groupsOn(points, link).length === 0;
    if (bend(isClear)) continue;
    const crossed = obstacles.groupsOn(obstacles.wayOf(link.edge), link);
    if (crossed.length === 0) continue;
    const around = isRefined ? waysAroundGroups(from, to, crossed) : [];
    const isPossible = (way: Way) => isInLanes(way) && isClear(way);
    if (!take(around.filter(isPossible), detourCost)) bend(() => true);
  }
  return { bent, widened, work };
}

/** Out of the side and along the lanes, or along them first. */
function waysAroundCorner(from: Readonly<Box>, to: Readonly<Box>): readonly Way[] {
  const right = Math.sign(to.x - from.x);
  const down = Math.sign(to.y - from.y);
  const across = [
    { x: from.x + (right * from.w) / 2, y: from.y },
    { x: to.x, y: from.y },
    { x: to.x, y: to.y - (down * to.h) / 2 },
  ];
  const alongFirst = [
    { x: from.x, y: from.y + (down * from.h) / 2 },
    { x: from.x, y: to.y },
    { x: to.x - (right * to.w) / 2, y: to.y },
  ];
  return [{ points: across }, { points: alongFirst }];
}

/** Out of the side to a border of the lane, along it, and back to the other end. */
function waysAlongBorders(
  from: Readonly<Box>,
  to: Readonly<Box>,
  borders: LaneBorders | undefined,
): readonly Way[] {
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

/** Along the lanes to a place before or behind a group, across, and back to the other end. */
const waysAroundGroups = (
  from: Readonly<Box>,
  to: Readonly<Box>,
  groups: readonly Readonly<Box>[],
): readonly Way[] =>
  groups
    .flatMap(({ y, h }) => groupDistances.flatMap((gap) => [y - h / 2 - gap, y + h / 2 + gap]))
    .flatMap((y) =>
      waysAlong(from, y).flatMap((start) =>
        waysAlong(to, y).map((end) => ({ points: [...start, ...end.toReversed()] })),
      ),
    );

/** From an item along the lanes to `y`: straight on, and beside it on both sides. */
function waysAlong(
  { x, y: middle, w, h }: Readonly<Box>,
  y: number,
): readonly (readonly Point[])[] {
  const beside = [-1, 1].map((side) => {
    const corridor = x + side * (w / 2 + turnBeforeEnd);
    return [
      { x: x + (side * w) / 2, y: middle },
      { x: corridor, y: middle },
      { x: corridor, y },
    ];
  });
  const down = Math.sign(y - middle);
  const isInside = Math.abs(y - middle) < h / 2 + itemMargin;
  const straight = [
    { x, y: middle + (down * h) / 2 },
    { x, y },
  ];
  return isInside ? beside : [straight, ...beside];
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
  points.map(({ x, y }, at) => {
    const other = points[at - 1] ?? points[at + 1] ?? { x, y };
    return { x, y, axis: Math.abs(other.x - x) > Math.abs(other.y - y) ? 1 : 0 };
  });
