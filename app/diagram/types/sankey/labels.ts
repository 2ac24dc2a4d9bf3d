import { decodeEntities } from '../../engine/entities';
import type { TextMeasurer } from '../../engine/text-style';
import { DrawingBounds } from '../../layout/drawing-bounds';
import type { PlacedNode } from './flow';
import type { SankeySettings } from './settings';

/** Between a node and its label, and between two labels. */
const gap = 6;
/** The height of a line, as a share of the letters' size. */
const pitch = 1.5;
/** How many lines a label may stand off the middle of its node, the best first. */
const shifts = [0, -0.25, 0.25, -0.5, 0.5, -0.75, 0.75, -1, 1, -1.25, 1.25, -1.5, 1.5];
/** With more nodes than these, labels don't look for a free place. */
const mostPlacedLabels = 300;

/** The label of a node, beside it. */
export interface NodeLabel {
  readonly node: PlacedNode;
  readonly name: string;
  /** Empty when values are hidden. */
  readonly value: string;
  readonly width: number;
  readonly isRight: boolean;
  /** Where it begins, at the right of its node, or ends. */
  readonly x: number;
  /** The middle of the line. */
  readonly y: number;
  /** It found no place beside the other nodes. */
  readonly isOnNode?: boolean;
}

export const valueText = (value: number, { prefix, suffix }: SankeySettings): string =>
  `${prefix}${value < 1e15 ? Math.round(value * 100) / 100 : value}${suffix}`;

export interface PlacedLabels {
  readonly labels: readonly NodeLabel[];
  /** The flow with its labels. */
  readonly bounds: DrawingBounds;
  /** Some labels lie on each other. */
  readonly areCrowded: boolean;
}

/** Puts labels beside their nodes, where they cover neither each other nor other nodes, if they can. */
export function placeLabels(
  nodes: readonly PlacedNode[],
  settings: SankeySettings,
  width: number,
  nodeWidth: number,
  size: number,
  measurer: TextMeasurer,
): PlacedLabels {
  const largest = nodes.reduce((most, { value }) => Math.max(most, value), 0);
  const widestLayer = nodes.find(({ value }) => value === largest)?.layer ?? 0;
  const lineHeight = pitch * size;

  const moveTo = (label: NodeLabel, isRight: boolean, lines: number): NodeLabel => ({
    ...label,
    isRight,
    x: isRight ? label.node.x + nodeWidth + gap : label.node.x - gap,
    y: label.node.y + label.node.height / 2 + lines * lineHeight,
  });
  const labels = nodes.map((node) => {
    const name = decodeEntities(node.id);
    const value = settings.showValues ? valueText(node.value, settings) : '';
    const text = value ? `${name} ${value}` : name;
    const isRight = settings.isOutlined ? node.layer >= widestLayer : node.x < width / 2;
    const label = { node, name, value, width: measurer.width(text, size, 0), isRight, x: 0, y: 0 };
    return moveTo(label, isRight, 0);
  });

  const bounds = new DrawingBounds();
  bounds.add({ x: width / 2, y: settings.height / 2, w: width, h: settings.height });
  for (const label of labels) bounds.add(boxOf(label, lineHeight));
  if (nodes.length > mostPlacedLabels) return { labels, bounds, areCrowded: false };

  const coversLabel = (label: NodeLabel) => {
    const { x, w } = boxOf(label, lineHeight);
    return labels.some((other) => {
      const box = boxOf(other, lineHeight);
      return (
        other.node !== label.node &&
        Math.abs(other.y - label.y) < lineHeight &&
        Math.abs(box.x - x) < (box.w + w) / 2 + gap
      );
    });
  };
  const coversNode = (label: NodeLabel, air: number) => {
    const { x, y, w, h } = boxOf(label, lineHeight);
    return nodes.some(
      (node) =>
        node.x !== label.node.x &&
        distanceTo(node, y) < h / 2 &&
        Math.abs(node.x + nodeWidth / 2 - x) < (nodeWidth + w) / 2 + air,
    );
  };
  const isClear = (label: NodeLabel) => {
    const { x, y, w, h } = boxOf(label, lineHeight);
    const isInside =
      x - w / 2 >= bounds.left &&
      x + w / 2 <= bounds.right &&
      y - h / 2 >= bounds.top &&
      y + h / 2 <= bounds.bottom;
    const distance = distanceTo(label.node, y);
    const isNearest = nodes.every(
      (node) => node === label.node || node.x !== label.node.x || distanceTo(node, y) > distance,
    );
    return isInside && isNearest && !coversLabel(label) && !coversNode(label, gap);
  };
  for (const [index, label] of labels.entries()) {
    const isOnNode = coversNode(label, 0);
    if (!isOnNode && !coversLabel(label)) continue;
    const { isRight } = label;
    const free = shifts
      .flatMap((lines) => [moveTo(label, isRight, lines), moveTo(label, !isRight, lines)])
      .find(isClear);
    labels[index] = free ?? { ...label, isOnNode };
  }
  return { labels, bounds, areCrowded: labels.some(coversLabel) };
}

const boxOf = ({ isRight, x, y, width }: NodeLabel, lineHeight: number) => ({
  x: isRight ? x + width / 2 : x - width / 2,
  y,
  w: width,
  h: lineHeight,
});

/** How far a height is from a node. */
const distanceTo = ({ y, height }: PlacedNode, at: number) => Math.max(0, y - at, at - y - height);
