import type { LayerGraph, LayerNode } from './layer-graph';
import { NodeKind } from './records';

/**
 * The ranks in the order in which a search from above meets their nodes, as far as the nodes don't say where they want to
 * stand.
 */
export function firstOrder(nodes: readonly LayerNode[]): Pick<LayerGraph, 'ranks' | 'fixed'> {
  const ranks = searchFromAbove(nodes);
  const fixed = new Set<LayerNode[]>();
  const hasPins = nodes.some(({ pin }) => pin !== 0);
  for (const [at, rank] of ranks.entries()) {
    if (rank.every(({ key }) => !Number.isNaN(key))) rank.sort((one, other) => one.key - other.key);
    if (hasPins) rank.sort((one, other) => one.pin - other.pin);
    const isOuter = at === 0 || at === ranks.length - 1;
    if (isOuter && rank.length > 1 && rank.every(isHintedPort)) {
      rank.sort((one, other) => one.hint - other.hint);
      fixed.add(rank);
    }
    for (const [place, node] of rank.entries()) node.place = place;
  }
  return { ranks, fixed };
}

const isHintedPort = ({ kind, hint }: LayerNode) =>
  (kind === NodeKind.topPort || kind === NodeKind.bottomPort) && !Number.isNaN(hint);

function searchFromAbove(nodes: readonly LayerNode[]): readonly LayerNode[][] {
  const lastRank = nodes.reduce((last, { rank }) => Math.max(last, rank), 0);
  const ranks = Array.from({ length: lastRank + 1 }, (): LayerNode[] => []);
  for (const start of nodes.toSorted((one, other) => one.rank - other.rank)) {
    const waiting = [start];
    for (let node = waiting.pop(); node; node = waiting.pop()) {
      const rank = ranks[node.rank];
      if (!rank || node.place >= 0) continue;
      node.place = rank.push(node) - 1;
      const { ends } = node.below;
      for (let at = ends.length - 1; at >= 0; at--) {
        const next = ends[at]?.other.node;
        if (next) waiting.push(next);
      }
    }
  }
  return ranks;
}
