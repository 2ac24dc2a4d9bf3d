import { newCompoundEdge, newCompoundNode } from './records';
import type { CompoundEdge, CompoundNode, Direction } from './records';
import { seededRandom } from './seeded-random';

export interface RandomGraph {
  readonly nodes: CompoundNode[];
  readonly edges: CompoundEdge[];
  readonly direction: Direction;
}

const directions = ['TB', 'BT', 'LR', 'RL'] as const;

/** A graph with groups up to three deep, labels and cycles. Most edges lead on to one of the next nodes. */
export function randomGraph(seed: number, size: number, edgeCount = size * 1.5): RandomGraph {
  const random = seededRandom(seed);
  const pick = (count: number) => Math.floor(random() * count);
  const chance = (share: number) => random() < share;

  const nodes: CompoundNode[] = [];
  const around: number[] = [];
  while (nodes.length < size) {
    if (around.length < 3 && chance(0.08)) around.push(nodes.length);
    else if (around.length > 0 && chance(0.2)) around.pop();
    const isGroup = around.at(-1) === nodes.length;
    const node = newCompoundNode(isGroup ? 0 : 40 + pick(120), isGroup ? 0 : 30 + pick(40));
    node.parent = around.at(isGroup ? -2 : -1) ?? -1;
    node.isGroup = isGroup;
    node.seq = nodes.length;
    node.span = isGroup ? Infinity : node.w - 16;
    if (isGroup)
      Object.assign(node, { padX: 1 + pick(20), padTop: 37, padBottom: 20, minW: 60 + pick(100) });
    if (isGroup && chance(0.2)) node.dir = directions[pick(4)];
    nodes.push(node);
  }

  const hasLabels = chance(0.7);
  const edges = Array.from({ length: edgeCount }, () => {
    const src = pick(size);
    const dst = chance(0.95) ? Math.min(size - 1, src + 1 + pick(6)) : pick(size);
    const labelW = hasLabels && chance(0.25) ? 30 + pick(80) : 0;
    const minlen = chance(0.1) ? 2 : 1;
    return newCompoundEdge(src, dst, minlen, labelW, labelW && 25);
  });
  return { nodes, edges, direction: directions[pick(4)] ?? 'TB' };
}
