import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import { layer } from '../../kit/drawing/drawing-frame';
import { elbow } from '../../kit/drawing/elbow';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { nodeElement } from '../../kit/shapes/node-element';
import type { TextSizes } from './fishbone';
import type { IshikawaNode } from './model';

const mostStep = 20;
const leastStep = 2;
const roomForDeepest = 120;
const leastLabel = 60;
const padding = { x: 10, y: 6 };
const rowGap = 12;
const cornerRadius = 8;

const kinds = ['head', 'category', 'cause'];

/** The whole as an indented list, with its left top corner at (0, 0). */
export function drawList(
  nodes: readonly IshikawaNode[],
  room: number,
  makeLabel: LabelMaker,
  measurer: TextMeasurer,
  sizes: TextSizes,
) {
  const deepest = nodes.reduce((most, { depth }) => Math.max(most, depth), 1);
  const step = Math.min(mostStep, Math.max(leastStep, (room - roomForDeepest) / deepest));
  /** Where the next line from a node begins. */
  const lineStarts = new Map<IshikawaNode, number>();
  let edges = '';
  let rows = '';
  let width = 0;
  let top = 0;
  for (const node of nodes) {
    const { text, depth, parent } = node;
    const isBoxed = depth < 2;
    const x = depth * step;
    const wrapWidth = Math.max(leastLabel, room - x - 2 * padding.x);
    const [size, style] = isBoxed ? [sizes.full, StyleBits.bold] : [sizes.cause, 0];
    const wrapped = makeLabel(text, false, size, wrapWidth, style);
    const label = rewrapByChars(wrapped, measurer, wrapWidth);
    const w = label.width + 2 * padding.x;
    const h = label.height + 2 * padding.y;
    const y = top + h / 2;
    if (parent) {
      const lineX = parent.depth * step + step / 2;
      const radius = Math.min(cornerRadius, x - lineX);
      const line = elbow(lineX, lineStarts.get(parent) ?? 0, x, y, radius);
      edges += `<path class="dravik-edge" d="${line}"/>`;
      lineStarts.set(parent, y - radius);
    }
    const content = isBoxed
      ? drawBox(-w / 2, -h / 2, w, h, `${nodePaint()}${roundedCornersStyle}`) +
        drawLabel(label, 0, 0, ' class="dravik-label" font-weight="var(--_hw)"')
      : drawLeftLabel(
          label,
          -label.width / 2,
          -label.height / 2,
          ` class="dravik-label" font-size="${size}"`,
        );
    rows += nodeElement(
      `dravik-ishikawa-${kinds[Math.min(depth, 2)]}`,
      text,
      x + w / 2,
      y,
      content,
    );
    lineStarts.set(node, top + h);
    width = Math.max(width, x + w);
    top += h + rowGap;
  }
  const lines = layer('dravik-edges', edges, ' fill="none" stroke="var(--_b)"');
  return { width, height: Math.max(0, top - rowGap), body: lines + rows };
}
