import type { CompoundNode, Direction } from './records';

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

/** Takes one group out of every circle of groups that lie in each other, so that each node has an outermost one. */
export function cutParentCycles(nodes: readonly { parent: number }[]): void {
  const metBy = new Map<number, number>();
  for (const start of nodes.keys()) {
    let at = start;
    while (at >= 0 && !metBy.has(at)) {
      metBy.set(at, start);
      at = nodes[at]?.parent ?? -1;
    }
    const node = nodes[at];
    if (node && metBy.get(at) === start) node.parent = -1;
  }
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

/**
 * Answers in which direction the flow runs around a node, given by its index: that of the innermost group around it which
 * has one of its own, else that of the drawing.
 */
export function flowFinder(
  nodes: readonly CompoundNode[],
  direction: Direction,
): (index: number) => Direction {
  const flows = new Map<number, Direction>();
  return (index) => {
    const groups = new Set<number>();
    let group = nodes[index]?.parent ?? -1;
    let flow: Direction | undefined;
    while (flow === undefined && nodes[group] && !groups.has(group)) {
      flow = flows.get(group) ?? nodes[group]?.dir;
      groups.add(group);
      group = nodes[group]?.parent ?? -1;
    }
    for (const passed of groups) flows.set(passed, flow ?? direction);
    return flow ?? direction;
  };
}
