import { escapeSourceText, svgNum } from '../engine/svg-text';
import type { IconHook } from '../engine/type-module';
import { drawLabel } from '../kit/label-drawing';
import type { LabelLayout } from '../kit/label-types';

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
  const width = layout.width + 2 * sidePadding;
  const corner = `x="${svgNum(x - width / 2)}" y="${svgNum(y - layout.height / 2)}"`;
  const size = `width="${svgNum(width)}" height="${svgNum(layout.height)}"`;
  return (
    `<g class="dravik-edge-label" data-id="${escapeSourceText(id)}">` +
    `<rect ${corner} ${size} rx="3" fill="var(--_bg)"/>${drawLabel(layout, x, y, attrs, icons)}</g>`
  );
}
