import type { LayerNode } from './layer-graph';

/** A node or a group in one rank; a group stands for the mean of its nodes and begins with the first of them. */
interface Member {
  readonly group: Member | undefined;
  readonly depth: number;
  wish: number;
  place: number;
  size: number;
}

/** The rank sorted by the wish of each node, with the members of every group side by side. */
export function sortedByGroup(
  rank: readonly LayerNode[],
  wishOf: (node: LayerNode) => number,
  parents: readonly number[],
): LayerNode[] {
  const groups = new Map<number, Member>();
  const groupAt = (index: number): Member | undefined => {
    if (index < 0) return undefined;
    const known = groups.get(index);
    if (known) return known;
    const group = groupAt(parents[index] ?? -1);
    const member = { group, depth: depthIn(group), wish: 0, place: Infinity, size: 0 };
    groups.set(index, member);
    return member;
  };

  const members = rank.map((node) => {
    const group = groupAt(node.group);
    const wish = wishOf(node);
    for (let around = group; around; around = around.group) {
      around.wish += wish;
      around.size++;
      around.place = Math.min(around.place, node.place);
    }
    return { node, group, depth: depthIn(group), wish, place: node.place, size: 1 };
  });
  for (const group of groups.values()) group.wish /= group.size;
  return members.sort(compareMembers).map(({ node }) => node);
}

const depthIn = (group: Member | undefined) => (group ? group.depth + 1 : 0);

/** Compares what holds the two in the innermost group that they share. */
function compareMembers(one: Member, other: Member): number {
  let [a, b] = [one, other];
  while (a.depth > b.depth && a.group) a = a.group;
  while (b.depth > a.depth && b.group) b = b.group;
  while (a.group !== b.group && a.group && b.group) [a, b] = [a.group, b.group];
  return a.wish - b.wish || a.place - b.place;
}
