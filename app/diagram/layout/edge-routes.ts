import { Jog } from './jogs';
import { isDummy } from './layer-graph';
import type { Chain, LayerNode } from './layer-graph';
import { trackY } from './rank-spacing';
import type { Band } from './rank-spacing';
import { NodeKind } from './records';
import type { LayoutEdge, LayoutNode } from './records';

/** What the edges' lines need to know of the drawing. */
export interface Ground {
  readonly bands: readonly Band[];
  /** The dummies at which edges needn't bend. */
  readonly passed: ReadonlySet<LayerNode>;
  /** The sideways runs of the edges that may have levels. */
  readonly jogs: ReadonlyMap<Chain, readonly Jog[]>;
  readonly isStep: boolean;
}

/** The sideways runs of all edges, but for curves that run straight through a rank of labels or beside another edge. */
export function jogsOf(
  chains: readonly Chain[],
  passed: ReadonlySet<LayerNode>,
  isStep: boolean,
): Ground['jogs'] {
  const bending = chains.filter(
    ({ dummies }) => isStep || dummies.every((dummy) => passed.has(dummy) !== dummy.isStation),
  );
  return new Map(bending.map((chain) => [chain, chain.stretches.map((start) => new Jog(start))]));
}

/** Writes the line of an edge; `chain` is missing for one that took no part in the layout. */
export function writeRoute(
  edge: LayoutEdge,
  nodes: readonly LayoutNode[],
  chain: Chain | undefined,
  ground: Ground,
): void {
  const { reversed, tailDx, headDx } = edge;
  const tail = nodes[edge.tail];
  const head = nodes[edge.head];
  if (!tail || !head) return;
  const tailY = tail.y + (reversed ? -tail.h : tail.h) / 2;
  const headY = head.y + (reversed ? head.h : -head.h) / 2;
  const start = [tail.x + tailDx, tailY] as const;
  const end = [head.x + headDx, headY] as const;
  const points: Point[] = [reversed ? end : start];
  if (chain) addBends(points, chain, ground);
  points.push(reversed ? start : end);
  if (reversed) points.reverse();
  edge.points = [];
  for (const point of points) edge.points.push(...point);

  const label = chain?.label;
  edge.labelX = label ? label.x : (start[0] + end[0]) / 2;
  edge.labelY = label ? label.y : (start[1] + end[1]) / 2;
}

type Point = readonly [x: number, y: number];

/** Adds the points between the ends, from above. */
function addBends(points: Point[], chain: Chain, ground: Ground) {
  const jogs = ground.jogs.get(chain);
  if (jogs) {
    for (const jog of jogs) {
      addLevel(points, jog, ground);
      addPassage(points, jog.start.far.node, ground);
    }
    return;
  }
  for (const dummy of chain.dummies) {
    if (!ground.passed.has(dummy)) addPassage(points, dummy, ground);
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
function addPassage(points: Point[], dummy: LayerNode, { bands, isStep }: Ground) {
  const band = bands[dummy.rank];
  if (!band || !isDummy(dummy)) return;
  const mayBend = !isStep && !band.hasNodes && dummy.kind === NodeKind.dummy;
  const inset = mayBend ? band.height / 4 : 0;
  points.push([dummy.x, band.top + inset]);
  if (band.height > 0) points.push([dummy.x, band.top + band.height - inset]);
}
