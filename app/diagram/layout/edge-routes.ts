import { Jog } from './jogs';
import { isDummy } from './layer-graph';
import type { Chain, LayerNode, PieceEnd } from './layer-graph';
import { trackY } from './rank-spacing';
import type { Band } from './rank-spacing';
import { NodeKind } from './records';
import type { LayoutEdge, LayoutNode } from './records';

/** Neighbours that stand out less than this are out of the way of a curve. */
export const mostOverhang = 8;

/** What the edges' lines need to know of the drawing. */
interface Ground {
  readonly bands: readonly Band[];
  /** The dummies at which edges needn't bend. */
  readonly passed: ReadonlySet<LayerNode>;
  /** The sideways runs of the edges that may have levels. */
  readonly jogs: ReadonlyMap<Chain, readonly Jog[]>;
  readonly isStep: boolean;
}

/** The sideways runs of all edges, but for curves that run beside another one. */
export function jogsOf(
  chains: readonly Chain[],
  passed: ReadonlySet<LayerNode>,
  isStep: boolean,
): Ground['jogs'] {
  const bending = chains.filter(
    ({ dummies }) => isStep || dummies.every((dummy) => dummy.isStation || passed.has(dummy)),
  );
  return new Map(bending.map((chain) => [chain, chain.stretches.map((start) => new Jog(start))]));
}

type Point = readonly [x: number, y: number];

/** Writes the line of an edge and the place of its label. */
export function writeRoute(chain: Chain, ground: Ground): void {
  const { edge, top, bottom, label } = chain;
  const start: Point = [top.x, top.node.y + top.node.h / 2];
  const end: Point = [bottom.x, bottom.node.y - bottom.node.h / 2];
  const points = [start];
  if (!ground.isStep) addWayPastNeighbours(points, top, ground);
  addBends(points, chain, ground);
  if (!ground.isStep) addWayPastNeighbours(points, bottom, ground);
  points.push(end);
  write(edge, points);
  if (label) {
    edge.labelX = label.x;
    edge.labelY = label.y;
  }
}

/** Draws an edge straight that took no part in the layout. */
export function writeStraightRoute(edge: LayoutEdge, nodes: readonly LayoutNode[]): void {
  const { reversed, tailDx, headDx } = edge;
  const [upper, lower] = reversed
    ? [nodes[edge.head], nodes[edge.tail]]
    : [nodes[edge.tail], nodes[edge.head]];
  if (!upper || !lower) return;
  const start: Point = [upper.x + (reversed ? headDx : tailDx), upper.y + upper.h / 2];
  const end: Point = [lower.x + (reversed ? tailDx : headDx), lower.y - lower.h / 2];
  write(edge, [start, end]);
  edge.labelX = (start[0] + end[0]) / 2;
  edge.labelY = (start[1] + end[1]) / 2;
}

/** Turns the points, which run from above, into the direction of the edge. */
function write(edge: LayoutEdge, points: Point[]) {
  if (edge.reversed) points.reverse();
  edge.points = [];
  for (const point of points) edge.points.push(...point);
}

/** Keeps an edge upright beside the higher nodes of its end's rank over which it would lead otherwise. */
function addWayPastNeighbours(points: Point[], end: PieceEnd, { bands }: Ground) {
  const { node, side, far } = end;
  const down = side === node.below ? 1 : -1;
  const aside = Math.sign(far.x - end.x);
  const border = ({ y, h }: LayerNode) => (y + (down * h) / 2) * down;
  const own = border(node);
  let farthest = own;
  const rank = bands[node.rank]?.nodes ?? [];
  for (let place = node.place + aside; aside !== 0; place += aside) {
    const next = rank[place];
    if (!next || (far.x - next.x) * aside < -next.w / 2) break;
    farthest = Math.max(farthest, border(next));
  }
  if (farthest > own + mostOverhang) points.push([end.x, farthest * down]);
}

/** Adds the points between the ends, from above. */
function addBends(points: Point[], chain: Chain, ground: Ground) {
  const jogs = ground.jogs.get(chain);
  if (!jogs) {
    for (const dummy of chain.dummies) addPassage(points, dummy, ground);
    return;
  }
  for (const jog of jogs) {
    addLevel(points, jog, ground);
    addPassage(points, jog.start.far.node, ground);
  }
}

function addLevel(points: Point[], jog: Jog, { bands, isStep }: Ground) {
  const { from, to, track, isWide } = jog;
  if (track >= 0 && (isStep || isWide)) {
    const y = trackY(bands, jog, track, isStep);
    points.push([from, y], [to, y]);
  } else if (track > 0) {
    points.push([from, trackY(bands, jog, track - 1, isStep)]);
  }
}

/** Leads an edge upright past the nodes and labels of a rank; between labels alone it may begin to bend earlier. */
function addPassage(points: Point[], dummy: LayerNode, { bands, passed, isStep }: Ground) {
  const band = bands[dummy.rank];
  if (!band || !isDummy(dummy) || passed.has(dummy)) return;
  const mayBend = !isStep && !band.hasNodes && dummy.kind === NodeKind.dummy;
  const inset = mayBend ? band.height / 4 : 0;
  points.push([dummy.x, band.top + inset]);
  if (band.height > 0) points.push([dummy.x, band.top + band.height - inset]);
}
