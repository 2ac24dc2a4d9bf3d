import { path } from '../../kit/drawing/svg-path';
import { shapeInset } from '../../kit/shapes/shape-catalogue';
import type { NodeBox } from './layout-model';

const siblingGap = 8;
const familyGap = 18;
const branchGap = 28;
const rootDistance = 52;
const distance = 36;

/** A node with everything below it, which takes a strip of its side. */
interface Subtree {
  readonly box: NodeBox;
  readonly height: number;
  /** How far below the strip's top the node begins, and the stack of its children. */
  readonly boxTop: number;
  readonly stackTop: number;
  /** How far below the top of the stack that it lies in it begins. */
  offset: number;
}

/** Places the root in the middle and its branches on both sides, the first ones on the right. */
export function placeTree(boxes: readonly NodeBox[]): void {
  const subtrees = new Map<NodeBox, Subtree>();
  const stackOf = (children: readonly NodeBox[], gap?: number) =>
    stackSubtrees(
      children.flatMap((child) => subtrees.get(child) ?? []),
      gap,
    );
  // Children stand behind their parents.
  for (const box of boxes.slice(1).reverse()) {
    const { height, middle } = stackOf(box.children);
    const above = box.children.length > 0 ? middle - box.h / 2 : 0;
    const [boxTop, stackTop] = [Math.max(0, above), Math.max(0, -above)];
    const full = Math.max(stackTop + height, boxTop + box.h);
    subtrees.set(box, { box, height: full, boxTop, stackTop, offset: 0 });
  }

  const branches = boxes[0]?.children ?? [];
  const heights = branches.map((branch) => subtrees.get(branch)?.height ?? 0);
  const rightCount = countRight(heights);
  const tops = new Map<NodeBox, number>();
  for (const side of [branches.slice(0, rightCount), branches.slice(rightCount)]) {
    const { middle } = stackOf(side, branchGap);
    for (const branch of side) tops.set(branch, (subtrees.get(branch)?.offset ?? 0) - middle);
  }

  const leftBranches = new Set(branches.slice(rightCount));
  for (const box of boxes) {
    const subtree = subtrees.get(box);
    const { parent } = box;
    if (!subtree || !parent) continue;
    const above = subtrees.get(parent);
    const top = tops.get(box) ?? (tops.get(parent) ?? 0) + (above?.stackTop ?? 0) + subtree.offset;
    tops.set(box, top);
    box.y = top + subtree.boxTop + box.h / 2;
    const isLeft = parent.parent ? parent.x < 0 : leftBranches.has(box);
    const way = parent.w / 2 + (parent.parent ? distance : rootDistance) + box.w / 2;
    box.x = parent.x + (isLeft ? -way : way);
  }
}

/** Notes where each subtree begins. `middle` lies between the middles of the first and the last node. */
function stackSubtrees(subtrees: readonly Subtree[], gap?: number) {
  let height = 0;
  for (const [index, subtree] of subtrees.entries()) {
    const previous = subtrees[index - 1];
    if (previous) {
      const isFamily = previous.box.children.length > 0 || subtree.box.children.length > 0;
      height += gap ?? (isFamily ? familyGap : siblingGap);
    }
    subtree.offset = height;
    height += subtree.height;
  }
  const middleOf = (subtree: Subtree | undefined) =>
    subtree ? subtree.offset + subtree.boxTop + subtree.box.h / 2 : 0;
  return { height, middle: (middleOf(subtrees[0]) + middleOf(subtrees.at(-1))) / 2 };
}

/** How many of the root's branches go to the right, so that both sides are about as high. */
function countRight(heights: readonly number[]): number {
  const total = heights.reduce((sum, height) => sum + height, 0);
  let best = 1;
  let leastDifference = Infinity;
  let right = 0;
  for (let count = 1; count < heights.length; count++) {
    right += heights[count - 1] ?? 0;
    const difference = Math.abs(2 * right - total + (2 * count - heights.length) * branchGap);
    if (difference >= leastDifference) continue;
    best = count;
    leastDifference = difference;
  }
  return best;
}

/** The curve from a node to one of its children, as path data. */
export function treeEdge(parent: NodeBox, child: NodeBox): string {
  const isLeft = child.x < parent.x;
  const start = sideOf(parent, isLeft);
  const end = sideOf(child, !isLeft);
  const middle = (start + end) / 2;
  return path`M${start},${parent.y}C${middle},${parent.y} ${middle},${child.y} ${end},${child.y}`;
}

function sideOf({ shape, x, w, h }: NodeBox, isLeft: boolean): number {
  const reach = w / 2 - (shape ? shapeInset(shape, w, h, isLeft ? 'left' : 'right') : 0);
  return isLeft ? x - reach : x + reach;
}
