import type { Attachment } from '../../layout/packing';
import type { CompoundEdge, CompoundNode } from '../../layout/records';

/** How far an edge from a node to itself reaches out. */
export const loopGap = 26;

const labelGap = 4;

/**
 * Makes a node's box in the layout larger by an edge that leads back to it, which the layout itself leaves no room for.
 * Such edges lie below their node where the flow runs horizontally, else on its right side.
 */
export function addLoopRoom(
  box: CompoundNode,
  { labelW, labelH }: CompoundEdge,
  isSideways: boolean,
): void {
  if (isSideways) box.h += 2 * (loopGap + (labelH && labelH + labelGap));
  else box.w += 2 * (loopGap + labelW);
}

/** What the edges from groups to themselves take up beside them: groups have only the size that the layout gives them. */
export function groupLoops(
  nodes: readonly { readonly box: CompoundNode; readonly isSideways: boolean }[],
  edges: readonly CompoundEdge[],
): readonly Attachment[] {
  return edges.flatMap(({ src, dst, labelW, labelH }): readonly Attachment[] => {
    const group = src === dst ? nodes[src] : undefined;
    if (!group?.box.isGroup) return [];
    const { x, y, w, h } = group.box;
    const [across, down] = [loopGap + labelW, loopGap + labelH];
    return group.isSideways
      ? [{ node: src, x, y: y + (h + down) / 2, w: 0, h: down }]
      : [{ node: src, x: x + (w + across) / 2, y, w: across, h: 0 }];
  });
}
