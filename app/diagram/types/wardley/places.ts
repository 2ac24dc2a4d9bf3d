import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import type { MapCanvas } from './canvas';
import type { WardleyMap, WardleyNode } from './model';

export const nodeRadius = 6;
export const ringRadius = 12;
export const squareSize = 10;

/** Between the names of anchors. */
const anchorGap = 10;

const pipelineMargin = 15;
const pipelineHeight = 24;
/** How much of its parent lies in a pipeline. */
const parentOverlap = squareSize / 6;

/** A node in its place on the canvas. */
export interface PlacedNode extends Point {
  readonly node: WardleyNode;
  readonly isPipelineParent: boolean;
  readonly label: LabelLayout;
}

export interface PlacedPipeline {
  readonly id: string;
  readonly box: Box;
  /** Where its first and its last component stand. */
  readonly from: number;
  readonly to: number;
}

/** Places all nodes; the parent of a pipeline stands on the box around its components. */
export function placeNodes({ nodes, pipelines }: WardleyMap, canvas: MapCanvas) {
  const placed = new Map<string, PlacedNode>();
  const boxes: PlacedPipeline[] = [];
  for (const [id, node] of nodes) {
    const isAnchor = node.kind === 'anchor';
    const width = isAnchor ? canvas.fitted(Math.max(64, canvas.width / 2)) : canvas.labelWidth;
    const label = canvas.layout(node.label, undefined, width, isAnchor);
    placed.set(id, { node, isPipelineParent: false, label, ...canvas.pointAt(node) });
  }
  for (const anchor of partAnchors([...placed.values()])) placed.set(anchor.node.id, anchor);
  for (const { nodeId, componentIds } of pipelines) {
    const members = componentIds
      .flatMap((id) => placed.get(id) ?? [])
      .sort((one, other) => one.x - other.x);
    const [first] = members;
    const last = members.at(-1);
    const parent = placed.get(nodeId);
    if (!first || !last || !parent) continue;
    const x = (first.x + last.x) / 2;
    const w = last.x - first.x + 2 * pipelineMargin;
    const box = { x, y: first.y, w, h: pipelineHeight };
    boxes.push({ id: nodeId, box, from: first.x, to: last.x });
    const y = first.y - pipelineHeight / 2 - parentOverlap;
    placed.set(nodeId, { ...parent, isPipelineParent: true, x, y });
  }
  return { placed, pipelines: boxes };
}

/** Anchors that stand side by side, where each wants its left end: as a whole they stand nearest to all of these. */
interface AnchorBlock {
  readonly anchors: readonly PlacedNode[];
  readonly left: number;
  readonly width: number;
}

/** Moves anchors sideways whose names would lie on each other. */
function partAnchors(nodes: readonly PlacedNode[]): readonly PlacedNode[] {
  const anchors = nodes.filter(({ node }) => node.kind === 'anchor');
  const rows: PlacedNode[][] = [];
  for (const anchor of anchors.toSorted((one, other) => one.y - other.y)) {
    const above = rows.at(-1)?.at(-1);
    if (above && anchor.y - above.y < (anchor.label.height + above.label.height) / 2) {
      rows.at(-1)?.push(anchor);
    } else {
      rows.push([anchor]);
    }
  }
  return rows.flatMap((row) => {
    const blocks: AnchorBlock[] = [];
    for (const anchor of row.toSorted((one, other) => one.x - other.x)) {
      const width = anchor.label.width + anchorGap;
      let block: AnchorBlock = { anchors: [anchor], left: anchor.x - width / 2, width };
      for (let before = blocks.at(-1); before && before.left + before.width > block.left;) {
        block = joined(before, block);
        blocks.pop();
        before = blocks.at(-1);
      }
      blocks.push(block);
    }
    return blocks.flatMap(({ anchors: members, left }) => {
      let end = left;
      return members.map((anchor) => {
        const width = anchor.label.width + anchorGap;
        end += width;
        return { ...anchor, x: end - width / 2 };
      });
    });
  });
}

function joined(one: AnchorBlock, other: AnchorBlock): AnchorBlock {
  const anchors = [...one.anchors, ...other.anchors];
  const left =
    (one.left * one.anchors.length + (other.left - one.width) * other.anchors.length) /
    anchors.length;
  return { anchors, left, width: one.width + other.width };
}

/** How far from its middle a line in that direction leaves a node. */
export function reachOf(
  { node, label, isPipelineParent }: PlacedNode,
  { x, y }: Point,
  labelSize: number,
): number {
  if (node.kind === 'anchor') {
    return 1 / Math.hypot(x / (label.width / 2 + 5), y / (labelSize * 0.8));
  }
  if (isPipelineParent) return squareSize / Math.SQRT2;
  return node.strategy ? ringRadius : nodeRadius;
}
