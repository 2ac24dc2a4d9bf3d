import { fillOf, inkOnDark, inkOnLight, parseColour } from '../../engine/colours';
import { escapeSourceText } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../drawing/box-drawing';
import { drawLabel } from '../drawing/label-drawing';
import type { LabelLayout } from '../drawing/label-types';
import { newCompoundEdge, type CompoundEdge } from '../../layout/records';

const sidePadding = 4;

/** An edge for the layout with room for its label. */
export const newLabelledEdge = (
  src: number,
  dst: number,
  label: LabelLayout,
  minlen = 1,
): CompoundEdge =>
  label.height > 0
    ? newCompoundEdge(src, dst, minlen, label.width + 12, label.height + 4)
    : newCompoundEdge(src, dst, minlen);

/** The label of an edge, centred on (x, y), on a plate. */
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
  const paint = ` rx="3" fill="${plateColour(attrs)}"`;
  const plate = drawBox(x - width / 2, y - height / 2, width, height, paint);
  const label = drawLabel(layout, x, y, attrs, icons);
  return `<g class="dravik-edge-label" data-id="${escapeSourceText(id)}">${plate}${label}</g>`;
}

/** With less contrast a label is as good as invisible. */
const leastContrast = 2;

/** The drawing's ground, or where the author's colour for the label could vanish in it, one on which it is read. */
export function plateColour(attrs: string): string {
  const ink = fillOf(attrs)?.trim().toLowerCase() ?? '';
  // Of other names it is only known roughly how light they are.
  const isNamed = /^[a-z]+$/.test(ink) && ink !== 'white' && ink !== 'black';
  const luminance = isNamed ? undefined : parseColour(ink)?.luminance;
  if (luminance === undefined) return 'var(--_bg)';
  if (contrast(luminance, lightGround) < leastContrast) return inkOnLight;
  return contrast(luminance, darkGround) < leastContrast ? inkOnDark : 'var(--_bg)';
}

/** The luminances of white and of the dark ink. */
const lightGround = 1;
const darkGround = 0.0137;

const contrast = (one: number, other: number) =>
  (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05);
