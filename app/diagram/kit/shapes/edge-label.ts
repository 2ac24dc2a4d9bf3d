import { escapeSourceText } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../drawing/box-drawing';
import { drawLabel } from '../drawing/label-drawing';
import type { LabelLayout } from '../drawing/label-types';

const sidePadding = 4;

/** The label of an edge, centred on (x, y), on a box in the background's colour. */
export function drawEdgeLabel(
  id: string,
  layout: LabelLayout,
  x: number,
  y: number,
  attrs: string,
  icons?: IconHook,
): string {
  const { height } = layout;
  const width = layout.width + 2 * sidePadding;
  const ground = drawBox(x - width / 2, y - height / 2, width, height, ' rx="3" fill="var(--_bg)"');
  const label = drawLabel(layout, x, y, attrs, icons);
  return `<g class="dravik-edge-label" data-id="${escapeSourceText(id)}">${ground}${label}</g>`;
}
