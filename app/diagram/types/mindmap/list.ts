import { elbow } from '../../kit/drawing/elbow';
import { shapeInset } from '../../kit/shapes/shape-catalogue';
import type { NodeBox } from './layout-model';

/** How much further right a node lies than its parent. */
export const listIndent = 28;
const rowGap = 10;
const mostCornerRadius = 8;
/** Where under its parent a line goes down, from the left. */
const lineInset = 12;
const mostRootInset = 20;

/** Places the nodes one below the other, indented as an outline. */
export function placeList(boxes: readonly NodeBox[]): void {
  let top = 0;
  for (const box of boxes) {
    if (box.depth === 1) top += rowGap;
    box.x = box.depth * listIndent + box.w / 2;
    box.y = top + box.h / 2;
    top += box.h + rowGap;
  }
}

/** Where the outline of a node ends below, at `x`. */
const bottomAt = ({ shape, x: middle, y, w, h }: NodeBox, x: number) =>
  y + h / 2 - (shape ? shapeInset(shape, w, h, 'bottom', x - middle) : 0);

/** Leads lines down from each parent and around a corner to its children, which are asked for in their order. */
export function listEdges(): (parent: NodeBox, child: NodeBox) => string {
  const starts = new Map<NodeBox, number>();
  return (parent, child) => {
    const inset = parent.parent
      ? lineInset
      : Math.max(lineInset, Math.min(mostRootInset, parent.h / 2));
    const x = parent.x - parent.w / 2 + Math.min(inset, parent.w / 2);
    const start = starts.get(parent) ?? bottomAt(parent, x);
    const left = child.x - child.w / 2;
    const radius = Math.max(0, Math.min(mostCornerRadius, left - x, child.y - start));
    const end = left + (child.shape ? shapeInset(child.shape, child.w, child.h, 'left') : 0);
    starts.set(parent, child.y - radius);
    return elbow(x, start, end, child.y, radius);
  };
}
