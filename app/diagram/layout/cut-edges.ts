import { firstOrder } from './first-order';
import { LayerNode, PieceEnd } from './layer-graph';
import type { Chain, EndSetting, LayerGraph } from './layer-graph';
import { NodeKind, newLayoutNode } from './records';
import type { LayoutEdge, LayoutGroups, LayoutNode } from './records';

/**
 * Beyond this, the longest edges take no part in the layout and are drawn straight. Few nodes with that many long edges
 * between them can't be drawn so that anybody follows the edges, and shouldn't keep the page waiting.
 */
const mostDummies = 20_000;
const mostDummiesPerNode = 60;

/** An edge as it will run in the drawing. */
interface Course {
  readonly edge: LayoutEdge;
  readonly upper: LayerNode;
  readonly lower: LayerNode;
  /** The rank that keeps the label's place; -1 without a label. */
  readonly labelRank: number;
}

/**
 * Cuts the edges of a ranked graph into pieces from rank to rank. With `spreads`, ends that aren't fixed may be moved
 * along their nodes' sides.
 */
export function cutEdges(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  scale: 1 | 2,
  spreads: boolean,
  groups?: LayoutGroups,
): LayerGraph {
  const all = nodes.map((node, index) => new LayerNode(index, node, groups?.of[index] ?? -1, true));
  const courses: Course[] = [];
  const skipped = tooLongEdges(nodes, edges);
  for (const edge of edges) {
    const upper = all[edge.reversed ? edge.head : edge.tail];
    const lower = all[edge.reversed ? edge.tail : edge.head];
    if (!upper || !lower || skipped.has(edge)) continue;
    const labelRank = edge.labelW > 0 ? labelRankOf(edge, upper.rank, lower.rank, scale) : -1;
    courses.push({ edge, upper, lower, labelRank });
  }

  const stops = new Set(all.map(({ rank }) => rank));
  for (const { labelRank } of courses) stops.add(labelRank);

  let pieces = 0;
  const chains = courses.map((course): Chain => {
    const dummies = newDummies(course, all.length, stops, groups);
    all.push(...dummies);
    const chain = joinPieces(course, dummies, pieces, spreads);
    pieces += dummies.length + 1;
    return chain;
  });
  return { nodes: all, chains, skipped: [...skipped], ...firstOrder(all) };
}

/** The longest edges, if all together would need more dummies than a layout can bear. */
function tooLongEdges(nodes: readonly LayoutNode[], edges: readonly LayoutEdge[]) {
  const dummiesOf = ({ tail, head }: LayoutEdge) =>
    Math.abs((nodes[head]?.rank ?? 0) - (nodes[tail]?.rank ?? 0)) - 1;
  const tooLong = new Set<LayoutEdge>();
  const most = Math.min(mostDummies, nodes.length * mostDummiesPerNode);
  let dummies = 0;
  for (const edge of edges) dummies += dummiesOf(edge);
  if (dummies <= most) return tooLong;
  for (const edge of edges.toSorted((one, other) => dummiesOf(other) - dummiesOf(one))) {
    tooLong.add(edge);
    dummies -= dummiesOf(edge);
    if (dummies <= most) break;
  }
  return tooLong;
}

/** The middle of the edge: on a rank of nodes for long edges, between two of them for short ones. */
function labelRankOf(edge: LayoutEdge, upper: number, lower: number, scale: 1 | 2): number {
  const span = lower - upper;
  const middle = upper + Math.floor(span / 2);
  if (scale === 1) return middle;
  const isBetweenNodes = middle % 2 === 1;
  if (isBetweenNodes === span < 4) return middle;
  return edge.reversed ? Math.min(middle + 1, lower - 1) : Math.max(middle - 1, upper + 1);
}

function newDummies(
  { edge, upper, lower, labelRank }: Course,
  firstIndex: number,
  stops: ReadonlySet<number>,
  groups: LayoutGroups | undefined,
): LayerNode[] {
  const group = groups ? sharedGroup(upper.group, lower.group, groups.parent) : -1;
  const span = lower.rank - upper.rank;
  const dummies: LayerNode[] = [];
  for (let rank = upper.rank + 1; rank < lower.rank; rank++) {
    const dummy =
      rank === labelRank
        ? newLayoutNode(edge.labelW, edge.labelH, NodeKind.label)
        : newLayoutNode(0, 0, NodeKind.dummy);
    dummy.rank = rank;
    dummy.key = upper.key + ((lower.key - upper.key) * (rank - upper.rank)) / span;
    dummies.push(new LayerNode(firstIndex + dummies.length, dummy, group, stops.has(rank)));
  }
  return dummies;
}

/** The innermost group that holds both. */
function sharedGroup(one: number, other: number, parents: readonly number[]): number {
  const around = new Set<number>();
  for (let group = one; group >= 0; group = parents[group] ?? -1) around.add(group);
  let shared = other;
  while (shared >= 0 && !around.has(shared)) shared = parents[shared] ?? -1;
  return shared;
}

function joinPieces(
  { edge, upper, lower }: Course,
  dummies: readonly LayerNode[],
  firstPiece: number,
  spreads: boolean,
): Chain {
  const tail: EndSetting = {
    offset: edge.tailDx,
    role: spreads && !edge.tailFixed ? 'source' : undefined,
  };
  const head: EndSetting = {
    offset: edge.headDx,
    role: spreads && !edge.headFixed ? 'target' : undefined,
  };
  const [upperSetting, lowerSetting] = edge.reversed ? [head, tail] : [tail, head];

  const top = new PieceEnd(upper, upper.below, firstPiece, upperSetting);
  const stretches = [top];
  let start = top;
  let stretchStart = top;
  const arrive = (end: PieceEnd) => {
    start.other = end;
    end.other = start;
    if (!end.node.isStation) return;
    stretchStart.far = end;
    end.far = stretchStart;
  };
  for (const [at, dummy] of dummies.entries()) {
    arrive(new PieceEnd(dummy, dummy.above, firstPiece + at));
    start = new PieceEnd(dummy, dummy.below, firstPiece + at + 1);
    if (!dummy.isStation) continue;
    stretchStart = start;
    stretches.push(start);
  }
  const bottom = new PieceEnd(lower, lower.above, firstPiece + dummies.length, lowerSetting);
  arrive(bottom);
  const label = dummies.find(({ kind }) => kind === NodeKind.label);
  return { edge, top, bottom, dummies, stretches, label };
}
