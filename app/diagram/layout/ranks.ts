import { NodeKind } from './records';
import type { LayoutEdge, LayoutNode } from './records';

const balancingPasses = 8;

/**
 * Sets `reversed` on every edge that has to run against the flow: those that close a cycle, and those into a top port or
 * out of a bottom port.
 */
export function breakCycles(nodes: readonly LayoutNode[], edges: readonly LayoutEdge[]): void {
  const leaving: LayoutEdge[][] = nodes.map(() => []);
  for (const edge of edges) {
    edge.reversed =
      nodes[edge.head]?.kind === NodeKind.topPort || nodes[edge.tail]?.kind === NodeKind.bottomPort;
    if (!edge.reversed) leaving[edge.tail]?.push(edge);
  }

  const seen = new Set<number>();
  const onPath = new Set<number>();
  const path: { readonly node: number; readonly edges: Iterator<LayoutEdge, undefined> }[] = [];
  const enter = (node: number) => {
    seen.add(node);
    onPath.add(node);
    path.push({ node, edges: (leaving[node] ?? []).values() });
  };
  for (const start of nodes.keys()) {
    if (!seen.has(start)) enter(start);
    for (let step = path.at(-1); step; step = path.at(-1)) {
      const edge = step.edges.next().value;
      if (!edge) {
        onPath.delete(step.node);
        path.pop();
      } else if (onPath.has(edge.head)) {
        edge.reversed = true;
      } else if (!seen.has(edge.head)) {
        enter(edge.head);
      }
    }
  }
}

/** The scale for `assignRanks`: labels, and edges that join the same two nodes, need ranks in between. */
export function rankScale(edges: readonly LayoutEdge[]): 1 | 2 {
  const pairs = new Set(
    edges.map(({ tail, head }) => `${Math.min(tail, head)} ${Math.max(tail, head)}`),
  );
  return pairs.size < edges.length || edges.some(({ labelW }) => labelW > 0) ? 2 : 1;
}

/** A node while ranks are sought, with the edges as they run in the drawing. */
interface Ranked {
  readonly node: LayoutNode;
  readonly above: Bond[];
  readonly below: Bond[];
  rank: number;
  /** Edges from above whose upper end has no rank yet. */
  waiting: number;
}

interface Bond {
  readonly to: Ranked;
  readonly distance: number;
}

/**
 * Gives every node its rank, after `breakCycles`: as high as its edges allow, then moved towards the side where most of
 * its edges go. Ports get ranks of their own above and below all others. With a `scale` of 2 every distance is doubled,
 * which leaves ranks for labels in between.
 */
export function assignRanks(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  scale: 1 | 2,
): void {
  const sorted = rankedFromTop(nodes, edges, scale);
  balance(sorted);

  let top = Infinity;
  let bottom = -Infinity;
  for (const { node, rank } of sorted) {
    if (isPort(node)) continue;
    top = Math.min(top, rank);
    bottom = Math.max(bottom, rank);
  }
  if (top > bottom) top = bottom = 0;
  const first = nodes.some((node) => node.kind === NodeKind.topPort) ? top - scale : top;
  for (const { node, rank } of sorted) {
    if (node.kind === NodeKind.topPort) node.rank = top - scale - first;
    else if (node.kind === NodeKind.bottomPort) node.rank = bottom + scale - first;
    else node.rank = rank - first;
  }
}

const isPort = ({ kind }: LayoutNode) => kind === NodeKind.topPort || kind === NodeKind.bottomPort;

/** The nodes in an order in which edges only lead onward, each as high as the ones above it allow. */
function rankedFromTop(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  scale: number,
): readonly Ranked[] {
  const all = nodes.map((node): Ranked => {
    const rank = node.kind === NodeKind.topPort ? -scale : 0;
    return { node, above: [], below: [], rank, waiting: 0 };
  });
  for (const edge of edges) {
    const upper = all[edge.reversed ? edge.head : edge.tail];
    const lower = all[edge.reversed ? edge.tail : edge.head];
    if (!upper || !lower) continue;
    const distance = Math.trunc(Math.max(1, edge.minlen) * scale);
    upper.below.push({ to: lower, distance });
    lower.above.push({ to: upper, distance });
    lower.waiting++;
  }

  const sorted = all.filter((ranked) => ranked.waiting === 0);
  for (const { rank, below } of sorted) {
    for (const { to, distance } of below) {
      to.rank = Math.max(to.rank, rank + distance);
      if (--to.waiting === 0) sorted.push(to);
    }
  }
  return sorted;
}

/** Shortens edges: moves every node as far as it can go towards the side where most of its edges lead. */
function balance(sorted: readonly Ranked[]) {
  for (let pass = 0, moved = true; moved && pass < balancingPasses; pass++) {
    moved = false;
    for (const ranked of sorted.toReversed()) {
      const { above, below } = ranked;
      if (above.length === below.length) continue;
      const rank =
        below.length > above.length
          ? Math.min(...below.map(({ to, distance }) => to.rank - distance))
          : Math.max(...above.map(({ to, distance }) => to.rank + distance));
      if (rank === ranked.rank) continue;
      ranked.rank = rank;
      moved = true;
    }
  }
}
