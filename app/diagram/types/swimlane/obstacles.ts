import type { Box, CompoundEdge, LayoutSize } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import { boxBetween, overlap, turnedBox, turnedLabel, turnedPoint } from './columns';
import type { InnerGroup, LaneGraph, LaneItem, LaneLink } from './lane-graph';

const itemMargin = 4;
/** Lines closer than this, over more than the least run, lie on each other. */
const sameLine = 4;
const leastRun = 1;
const labelMargin = 8;

/** An edge as it stands in the way of others. */
interface Line {
  readonly edge: CompoundEdge;
  readonly ends: readonly Point[];
  readonly pieces: readonly Readonly<Box>[];
  readonly label: Readonly<Box> | undefined;
}

/** Everything that a new way for an edge has to respect. */
export class Obstacles {
  private readonly boxes: ReadonlyMap<LaneItem, Readonly<Box>>;
  /** What no label may cover: items, and the places where the titles of inner groups stand. */
  private readonly covered: readonly Readonly<Box>[];
  private readonly groups: readonly { readonly group: InnerGroup; readonly box: Readonly<Box> }[];
  private readonly lines: Line[];

  constructor(
    private readonly graph: LaneGraph,
    private readonly edges: readonly CompoundEdge[],
    private readonly size: LayoutSize,
  ) {
    const { areRows, items, groups } = graph;
    this.boxes = new Map(items.map((item) => [item, turnedBox(item.box, areRows)]));
    this.groups = groups.map((group) => ({ group, box: turnedBox(group.box, areRows) }));
    const titles = groups.map(({ box: { x, y, w, h, padTop } }) =>
      turnedBox({ x, y: y - (h - padTop) / 2, w, h: padTop }, areRows),
    );
    this.covered = [...this.boxes.values(), ...titles];
    this.lines = edges.map((edge) => this.lineOf(edge));
  }

  /** The box of an item as it stands among the columns. */
  boxOf(item: LaneItem): Readonly<Box> {
    return this.boxes.get(item) ?? item.box;
  }

  /** The way of an edge as it is now. */
  wayOf({ route }: CompoundEdge): readonly Point[] {
    return route.map((point) => turnedPoint(point, this.graph.areRows));
  }

  /** Notes the new way of an edge. */
  update(edge: CompoundEdge): void {
    this.lines[this.edges.indexOf(edge)] = this.lineOf(edge);
  }

  private lineOf(edge: CompoundEdge): Line {
    const { areRows } = this.graph;
    const points = this.wayOf(edge);
    const hasLabel = edge.labelW > 0 && points.length > 0;
    return {
      edge,
      ends: [...points.slice(0, 1), ...points.slice(-1)],
      pieces: piecesOf(points),
      label: hasLabel ? turnedLabel(edge, areRows) : undefined,
    };
  }

  /** Whether the way stays clear of all items and labels and doesn't run along other edges. */
  isFree(points: readonly Point[], { edge, upper, lower }: LaneLink, clearance: number): boolean {
    return piecesOf(points).every((piece) => {
      for (const [item, box] of this.boxes) {
        const isEnd = item === upper || item === lower;
        if (!isEnd && overlap(piece, box, clearance + itemMargin)) return false;
      }
      return !this.lines.some((line) => {
        if (line.edge === edge) return false;
        if (line.label && overlap(piece, line.label, clearance)) return true;
        const sharesEnd = line.edge.src === edge.src || line.edge.dst === edge.dst;
        return !sharesEnd && line.pieces.some((other) => runsAlong(piece, other));
      });
    });
  }

  /** The groups that hold neither end of an edge but lie in its way. */
  groupsOn(points: readonly Point[], { upper, lower }: LaneLink): readonly Readonly<Box>[] {
    const pieces = piecesOf(points);
    return this.groups.flatMap(({ group, box }) => {
      const isForeign = !isAround(group, upper.group) && !isAround(group, lower.group);
      return isForeign && pieces.some((piece) => overlap(piece, box)) ? [box] : [];
    });
  }

  /** A place for the edge's label on the longest piece that has room for it; not on the border of a lane if possible. */
  labelPlace(points: readonly Point[], link: LaneLink): Point | undefined {
    const { edge, labelW: w, labelH: h } = link;
    const { width, height } = this.size;
    const isFree = ({ x, y }: Point) => {
      const label = { x, y, w, h };
      const isInside = Math.min(x, width - x) >= w / 2 && Math.min(y, height - y) >= h / 2;
      return (
        isInside &&
        !this.covered.some((box) => overlap(label, box)) &&
        !this.lines.some(
          (line) =>
            line.edge !== edge &&
            (line.pieces.some((piece) => overlap(label, piece)) ||
              (line.label && overlap(label, line.label))),
        )
      );
    };
    const places = piecesOf(points)
      .filter((piece) => lengthOf(piece) >= (piece.w > 0 ? w : h) + labelMargin)
      .toSorted((one, other) => lengthOf(other) - lengthOf(one))
      .flatMap((piece) => placesOn(piece, lengthOf(piece) - (piece.w > 0 ? w : h) - labelMargin))
      .filter(isFree);
    const { lanes, areRows } = this.graph;
    const borders = lanes.map(({ box }) => turnedBox(box, areRows)).map(({ x, w }) => x + w / 2);
    return (
      places.find(({ x }) => borders.every((border) => Math.abs(border - x) > w / 2)) ?? places[0]
    );
  }

  /** How little a way is wanted: its length, and as much as `crossingCost` for each crossing and each shared end. */
  costOf(points: readonly Point[], { edge }: LaneLink, crossingCost: number): number {
    const pieces = piecesOf(points);
    const tips = [...points.slice(0, 1), ...points.slice(-1)];
    let crossings = 0;
    for (const line of this.lines) {
      if (line.edge === edge) continue;
      const isMet = (tip: Point) =>
        line.ends.some(({ x, y }) => Math.hypot(x - tip.x, y - tip.y) <= 1);
      const isCrossed = (piece: Readonly<Box>) =>
        line.pieces.some((other) => overlap(piece, other));
      crossings += tips.filter(isMet).length + pieces.filter(isCrossed).length;
    }
    return crossings * crossingCost + pieces.reduce((sum, piece) => sum + lengthOf(piece), 0);
  }
}

/** Whether a group is the `inner` one or lies around it. */
function isAround(group: InnerGroup, inner: InnerGroup | undefined): boolean {
  let around = inner;
  while (around && around !== group) around = around.around;
  return around !== undefined;
}

/** The straight pieces of a way. */
const piecesOf = (points: readonly Point[]): readonly Readonly<Box>[] =>
  points.slice(1).map((point, at) => boxBetween(points[at] ?? point, point));

/** Its middle, and further places on both sides of it when a label has `spare` room to move. */
const placesOn = ({ x, y, w }: Readonly<Box>, spare: number): readonly Point[] =>
  [0, -1 / 4, 1 / 4, -1 / 2, 1 / 2].map((share) =>
    w > 0 ? { x: x + share * spare, y } : { x, y: y + share * spare },
  );

/** The length of a piece along an axis. */
const lengthOf = ({ w, h }: Readonly<Box>) => w + h;

/** Whether a piece lies on one that runs along an axis. */
function runsAlong(piece: Readonly<Box>, other: Readonly<Box>): boolean {
  const isAcross = piece.w > 0;
  const [offset, thickness] = isAcross
    ? [other.y - piece.y, other.h]
    : [other.x - piece.x, other.w];
  if (Math.abs(offset) + thickness / 2 > sameLine) return false;
  const shared = isAcross
    ? (piece.w + other.w) / 2 - Math.abs(other.x - piece.x)
    : (piece.h + other.h) / 2 - Math.abs(other.y - piece.y);
  return Math.min(shared, lengthOf(piece), isAcross ? other.w : other.h) > leastRun;
}
