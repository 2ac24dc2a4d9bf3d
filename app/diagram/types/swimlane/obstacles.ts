import type { Box, CompoundEdge, LayoutSize } from '../../layout/records';
import { pointsOf, type Point } from '../../layout/route-points';
import { boxBetween, overlap, turnedBox, turnedLabel, turnedPoint } from './columns';
import type { LaneGraph, LaneItem, LaneLink } from './lane-graph';

const itemMargin = 4;
/** Lines closer than this, over more than the least run, lie on each other. */
const sameLine = 4;
const leastRun = 1;
const labelMargin = 8;
const crossingCost = 1_000_000;

/** An edge as it stands in the way of others. */
interface Line {
  readonly edge: CompoundEdge;
  readonly ends: readonly Point[];
  readonly pieces: readonly Readonly<Box>[];
  readonly label: Readonly<Box> | undefined;
}

/** The straight pieces of a way. */
const piecesOf = (points: readonly Point[]): readonly Readonly<Box>[] =>
  points.slice(1).map((point, at) => boxBetween(points[at] ?? point, point));

/** Everything that a new way for an edge has to respect. */
export class Obstacles {
  private readonly items: ReadonlyMap<LaneItem, Readonly<Box>>;
  private readonly lines: Map<CompoundEdge, Line>;

  constructor(
    private readonly graph: LaneGraph,
    edges: readonly CompoundEdge[],
    private readonly size: LayoutSize,
  ) {
    this.items = new Map(graph.items.map((item) => [item, turnedBox(item.box, graph.areRows)]));
    this.lines = new Map(edges.map((edge) => [edge, this.lineOf(edge)]));
  }

  /** The box of an item as it stands among the columns. */
  boxOf(item: LaneItem): Readonly<Box> {
    return this.items.get(item) ?? item.box;
  }

  /** Notes the new way of an edge. */
  update(edge: CompoundEdge): void {
    this.lines.set(edge, this.lineOf(edge));
  }

  private lineOf(edge: CompoundEdge): Line {
    const { areRows } = this.graph;
    const points = pointsOf(edge.route).map((point) => turnedPoint(point, areRows));
    const hasLabel = edge.labelW > 0 && points.length > 0;
    return {
      edge,
      ends: [...points.slice(0, 1), ...points.slice(-1)],
      pieces: piecesOf(points),
      label: hasLabel ? turnedLabel(edge, areRows) : undefined,
    };
  }

  private othersOf({ edge }: LaneLink): readonly Line[] {
    return [...this.lines.values()].filter((line) => line.edge !== edge);
  }

  /** Whether the way stays clear of all items, labels and other edges that it would run along. */
  isFree(points: readonly Point[], link: LaneLink, clearance: number): boolean {
    const { upper, lower, edge } = link;
    const others = this.othersOf(link);
    const strangers = others.filter(
      (line) => line.edge.src !== edge.src && line.edge.dst !== edge.dst,
    );
    return piecesOf(points).every((piece) => {
      for (const [item, box] of this.items) {
        const isEnd = item === upper || item === lower;
        if (!isEnd && overlap(piece, box, clearance + itemMargin)) return false;
      }
      return (
        !others.some(({ label }) => label && overlap(piece, label, clearance)) &&
        !strangers.some(({ pieces }) => pieces.some((other) => runsAlong(piece, other)))
      );
    });
  }

  /** The middle of the longest piece that has room for the edge's label. */
  labelPlace(points: readonly Point[], link: LaneLink): Point | undefined {
    const { labelW: w, labelH: h } = link;
    const others = this.othersOf(link);
    let best: Readonly<Box> | undefined;
    for (const piece of piecesOf(points)) {
      const { x, y } = piece;
      const label = { x, y, w, h };
      const length = piece.w + piece.h;
      if (length < (piece.w > 0 ? w : h) + labelMargin) continue;
      if (best && length <= best.w + best.h) continue;
      const isInside =
        x >= w / 2 && y >= h / 2 && x + w / 2 <= this.size.width && y + h / 2 <= this.size.height;
      const isFree =
        isInside &&
        ![...this.items.values()].some((box) => overlap(label, box)) &&
        !others.some((line) => line.label && overlap(label, line.label)) &&
        !others.some(({ pieces }) => pieces.some((other) => overlap(label, other)));
      if (isFree) best = piece;
    }
    return best;
  }

  /** How little a way is wanted: crossings and shared ends count before its length. */
  costOf(points: readonly Point[], link: LaneLink): number {
    const others = this.othersOf(link);
    const meets = (end: Point | undefined, { ends }: Line) =>
      end && ends.some(({ x, y }) => Math.hypot(x - end.x, y - end.y) <= 1);
    const sharedEnds = [points[0], points.at(-1)].flatMap((end) =>
      others.filter((line) => meets(end, line)),
    );
    let cost = sharedEnds.length * crossingCost;
    for (const piece of piecesOf(points)) {
      const crossed = others.filter(({ pieces }) => pieces.some((other) => overlap(piece, other)));
      cost += crossed.length * crossingCost + piece.w + piece.h;
    }
    return cost;
  }
}

/** Whether a piece lies on one that runs along an axis. */
function runsAlong(piece: Readonly<Box>, other: Readonly<Box>): boolean {
  const shared = (one: number, oneSize: number, two: number, twoSize: number) =>
    Math.min(one + oneSize / 2, two + twoSize / 2) - Math.max(one - oneSize / 2, two - twoSize / 2);
  return piece.w > 0
    ? Math.abs(other.y - piece.y) + other.h / 2 <= sameLine &&
        shared(piece.x, piece.w, other.x, other.w) > leastRun
    : Math.abs(other.x - piece.x) + other.w / 2 <= sameLine &&
        shared(piece.y, piece.h, other.y, other.h) > leastRun;
}
