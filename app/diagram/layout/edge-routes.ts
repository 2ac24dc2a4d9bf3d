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
  const bends = chain ? bendsOf(chain, ground) : [];
  if (reversed) bends.reverse();
  edge.points = [start, ...bends, end].flat();

  const label = chain?.label;
  edge.labelX = label ? label.x : (start[0] + end[0]) / 2;
  edge.labelY = label ? label.y : (start[1] + end[1]) / 2;
}

type Point = readonly [x: number, y: number];

/** The points between the ends, from above. */
function bendsOf(chain: Chain, ground: Ground): Point[] {
  const jogs = ground.jogs.get(chain);
  if (jogs)
    return jogs.flatMap((jog) => [
      ...levelOf(jog, ground),
      ...pastRank(jog.start.far.node, ground),
    ]);
  return chain.dummies.flatMap((dummy) =>
    ground.passed.has(dummy) ? [] : pastRank(dummy, ground),
  );
}

function levelOf(jog: Jog, { bands, isStep }: Ground): readonly Point[] {
  if (jog.track >= 0 && (isStep || jog.isWide)) {
    const y = trackY(bands, jog, jog.track, isStep);
    return [
      [jog.from, y],
      [jog.to, y],
    ];
  }
  return jog.track > 0 ? [[jog.from, trackY(bands, jog, jog.track - 1, isStep)]] : [];
}

/** Leads an edge upright past the nodes and labels of a rank; between labels alone it may begin to bend earlier. */
function pastRank(dummy: LayerNode, { bands, isStep }: Ground): readonly Point[] {
  const band = bands[dummy.rank];
  if (!band || !isDummy(dummy)) return [];
  const mayBend = !isStep && dummy.kind === NodeKind.dummy && band.nodes.every(isDummy);
  const inset = mayBend ? band.height / 4 : 0;
  const top: Point = [dummy.x, band.top + inset];
  return band.height > 0 ? [top, [dummy.x, band.top + band.height - inset]] : [top];
}
