import { escapeSourceText } from '../../engine/svg-text';
import { drawBox } from '../../kit/drawing/box-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { strokes } from '../../kit/shapes/shape-geometry';
import { path } from '../../kit/drawing/svg-path';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import type { Box } from '../../layout/records';
import type { MapCanvas } from './canvas';
import { ringRadius, type PlacedNode, type PlacedPipeline } from './places';
import type { FreeSpots, Spot } from './spots';
import { drawSymbol } from './symbols';

const labelGap = 8;
const ringGap = 18;
const belowPipeline = 16;
const mostOffset = 5000;
/** A label that stands away from its node is better only than one on another. */
const farCost = 8;

export const drawPipeline = ({ id, box, from, to }: PlacedPipeline): string => {
  const { x, y, w, h } = box;
  const paint = withRoundedCorners(' fill="var(--_s)" stroke="var(--_b)"');
  const line = strokes(path`M${from},${y}H${to}`, ' stroke="var(--_l)" stroke-dasharray="4 4"');
  return (
    `<g class="dravik-wardley-pipeline" data-id="${escapeSourceText(id)}">` +
    `${drawBox(x - w / 2, y - h / 2, w, h, paint)}${from < to ? line : ''}</g>`
  );
};

/** Draws a node with its label where there is room for it. */
export function drawNode(placed: PlacedNode, canvas: MapCanvas, spots: FreeSpots): string {
  const { node, isPipelineParent, label, x, y } = placed;
  const { kind, id } = node;
  canvas.bounds.add({ x: x + 10, y, w: 44, h: 2 * ringRadius });
  const name = kind !== 'anchor' && isPipelineParent ? 'pipeline-parent' : kind;
  const spot = spots.take(labelSpots(placed, canvas.fonts.labelSize));
  return (
    `<g class="dravik-node dravik-wardley-${name}" data-id="${escapeSourceText(id)}">` +
    `${drawSymbol(placed)}${drawOnPlate(label, spot, kind === 'anchor', canvas, spots)}</g>`
  );
}

/** A label on a plate, if a line runs behind it. */
export function drawOnPlate(
  label: LabelLayout,
  spot: Box,
  isBold: boolean,
  canvas: MapCanvas,
  spots: FreeSpots,
): string {
  if (label.height === 0) return '';
  const [left, top] = [spot.x - label.width / 2, spot.y - label.height / 2];
  const box = { x: spot.x, y: spot.y, w: label.width, h: label.height };
  canvas.bounds.add(box);
  const plate = spots.isCrossed(box)
    ? drawBox(left - 2, top, label.width + 4, label.height, ' rx="3" fill="var(--_bg)"')
    : '';
  const weight = isBold ? ' font-weight="var(--_hw)"' : '';
  const attrs = ` class="dravik-label" font-size="${label.size}"${weight}`;
  return plate + drawLeftLabel(label, left, top, attrs, canvas.fonts.icons);
}

/** Where a node's label may stand, the usual place first. Where the author wants it, there is no other. */
function labelSpots(
  { node, label, x, y }: PlacedNode,
  labelSize: number,
): readonly [Spot, ...Spot[]] {
  const { kind, labelOffset, strategy } = node;
  const { width: w, height: h } = label;
  const at = (cx: number, cy: number, cost = 0): Spot => ({ x: cx, y: cy, w, h, cost });
  if (kind === 'anchor') return [at(x, y)];
  const gap = strategy ? ringGap : labelGap;
  // The first baseline stands at the author's offset.
  const baseline = labelSize * 0.35 + label.lineHeight / 2;
  if (labelOffset) {
    const [dx, dy] = [labelOffset.x, labelOffset.y].map((offset) =>
      Math.max(-mostOffset, Math.min(offset, mostOffset)),
    );
    return [at(x + (dx ?? 0) + w / 2, y + (dy ?? 0) - baseline + h / 2)];
  }
  const [right, left] = [x + gap + w / 2, x - gap - w / 2];
  const above = y - gap + label.lineHeight - baseline - h / 2;
  const below = y + gap + labelSize * 0.75 - baseline + h / 2;
  if (kind === 'pipeline-component') {
    const under = y + belowPipeline + h / 2;
    return [at(x, under), at(x, under + h), at(x, y - belowPipeline - h / 2), at(right, under)];
  }
  const middle = strategy ? gap : gap + 4;
  const further = h / 2 + middle;
  return [
    at(right, above),
    at(right, below),
    at(left, above),
    at(left, below),
    at(x, y - middle - h / 2),
    at(x, y + middle + h / 2),
    at(x + middle + w / 2, y),
    at(x - middle - w / 2, y),
    at(right, above - further, farCost),
    at(right, below + further, farCost),
    at(left, above - further, farCost),
    at(left, below + further, farCost),
  ];
}
