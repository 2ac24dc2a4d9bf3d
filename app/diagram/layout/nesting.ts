import { cutParentCycles } from '../kit/group-members';
import type { CompoundNode } from './records';

interface Nested {
  /** The index of the group around it; -1 for none. */
  parent: number;
  readonly isGroup: boolean;
}

/** Takes nodes out of what can't be around them: nothing, no group, or groups that lie in each other. */
export function repairParents(nodes: readonly Nested[]): void {
  for (const [index, node] of nodes.entries()) {
    if (node.parent === index || !nodes[node.parent]?.isGroup) node.parent = -1;
  }
  cutParentCycles(nodes);
}

/**
 * Takes their own direction from all groups whose border an edge crosses, so that edges needn't turn at it. `pairs` are
 * the ends of the edges as indices of nodes; an end without a node is ignored.
 */
export function clearCrossedGroupDirs(
  nodes: readonly CompoundNode[],
  pairs: readonly (readonly [tail: number, head: number])[],
): void {
  const groupsAround = (index: number) => {
    const groups = new Set<CompoundNode>();
    let group = nodes[nodes[index]?.parent ?? -1];
    while (group && !groups.has(group)) {
      groups.add(group);
      group = nodes[group.parent];
    }
    return groups;
  };
  for (const [tail, head] of pairs) {
    if (!nodes[tail] || !nodes[head] || tail === head) continue;
    const aroundTail = groupsAround(tail);
    const aroundHead = groupsAround(head);
    for (const group of aroundTail) if (!aroundHead.has(group)) group.dir = undefined;
    for (const group of aroundHead) if (!aroundTail.has(group)) group.dir = undefined;
  }
}
