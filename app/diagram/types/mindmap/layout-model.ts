import { iconMarkup } from '../../engine/render-hooks';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { OutlineShape } from '../../kit/reading/outline-shape';
import { shapeSize } from '../../kit/shapes/shape-catalogue';
import type { MindmapNode } from './model';

const iconGap = 6;
/** Beside the text of a node without a shape. */
const leafPadding = 6;
const branchPadding = 12;
const branchHeight = 6;

const shapes: ReadonlyMap<OutlineShape, string> = new Map([
  [OutlineShape.ROUNDED_RECT, 'rounded'],
  [OutlineShape.RECT, 'rect'],
  [OutlineShape.CIRCLE, 'circle'],
  [OutlineShape.CLOUD, 'cloud'],
  [OutlineShape.BANG, 'bang'],
  [OutlineShape.HEXAGON, 'hex'],
]);

/** A node with its size, and its place once the layout gave it one. */
export interface NodeBox {
  readonly node: MindmapNode;
  readonly parent: NodeBox | undefined;
  readonly children: NodeBox[];
  /** The root's is 0. */
  readonly depth: number;
  /** Its key in the catalogue; a node without one is a pill when it has children, else mere text. */
  readonly shape: string | undefined;
  readonly label: LabelLayout;
  /** The icon's side with the gap behind it; 0 without an icon. */
  readonly iconRoom: number;
  readonly w: number;
  readonly h: number;
  /** How far the label's middle lies below that of the node. */
  readonly dy: number;
  /** The middle. */
  x: number;
  y: number;
}

interface NodeSizes {
  readonly makeLabel: LabelMaker;
  readonly fontSize: number;
  /** How wide a label may be, less the icon before it. */
  wrapWidth(depth: number, iconRoom: number): number;
  /** The shape that the root has in place of its own, if any. */
  rootShape(own: string | undefined): string | undefined;
}

export const iconSide = (fontSize: number): number => 1.25 * fontSize;

/** Measures all nodes, which stay in their order. */
export function measureNodes(nodes: readonly MindmapNode[], sizes: NodeSizes): readonly NodeBox[] {
  const parents = new Map<MindmapNode, NodeBox>();
  return nodes.map((node) => {
    const parent = parents.get(node);
    const box = measureNode(node, parent, sizes);
    parent?.children.push(box);
    for (const child of node.children) parents.set(child, box);
    return box;
  });
}

function measureNode(
  node: MindmapNode,
  parent: NodeBox | undefined,
  { makeLabel, fontSize, wrapWidth, rootShape }: NodeSizes,
): NodeBox {
  const depth = parent ? parent.depth + 1 : 0;
  const icon = node.icon && iconMarkup(node.icon) ? iconSide(fontSize) : 0;
  const label = makeLabel(node.descr, true, fontSize, wrapWidth(depth, icon && icon + iconGap));
  const iconRoom = icon && label.width > 0 ? icon + iconGap : icon;
  const width = label.width + iconRoom;
  const height = Math.max(label.height, Math.round(1.5 * fontSize));
  const own = shapes.get(node.type);
  const shape = parent ? own : rootShape(own);
  const isBranch = node.children.length > 0;
  const size = shape
    ? shapeSize(shape, width, height)
    : {
        w: width + 2 * (isBranch ? branchPadding : leafPadding),
        h: height + (isBranch ? branchHeight : 0),
        dy: 0,
      };
  return { node, parent, children: [], depth, shape, label, iconRoom, ...size, x: 0, y: 0 };
}
