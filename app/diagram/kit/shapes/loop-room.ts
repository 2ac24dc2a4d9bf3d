import type { CompoundEdge, CompoundNode, LayoutSize } from '../../layout/records';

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

/** The size of a drawing with the edges from groups to themselves: groups have only the size that the layout gives them. */
export function withGroupLoops(
  size: LayoutSize,
  nodes: readonly { readonly box: CompoundNode; readonly isSideways: boolean }[],
  edges: readonly CompoundEdge[],
): LayoutSize {
  let { width, height } = size;
  for (const { src, dst, labelW, labelH } of edges) {
    const group = src === dst ? nodes[src] : undefined;
    if (!group?.box.isGroup) continue;
    const { x, y, w, h } = group.box;
    if (group.isSideways) height = Math.max(height, y + h / 2 + loopGap + labelH);
    else width = Math.max(width, x + w / 2 + loopGap + labelW);
  }
  return { width, height };
}
