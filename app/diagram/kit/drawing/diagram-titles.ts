import { withoutMath } from '../../engine/render-hooks';
import { svgNum } from '../../engine/svg-text';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { drawLabel } from './label-drawing';
import { layoutLabel } from './label-layout';
import type { LabelLayout } from './label-types';
import { unwrappedWidth } from './responsive-fitting';

const gapBelow = 12;

export const layoutTitle = (
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
): LabelLayout =>
  withoutMath(() => layoutLabel(text, false, measurer, size, maxWidth, StyleBits.bold));

/** The title with its middle at (x, y). */
export const drawTitle = (title: LabelLayout, x: number, y: number): string =>
  drawLabel(title, x, y, ' class="dravik-title" font-weight="var(--_tw)"');

/** Puts the title, if there is one, above a finished drawing, which stays in the middle. */
export function placeTitleAbove(
  title: string | undefined,
  measurer: TextMeasurer,
  size: number,
  pad: number,
  width: number,
  height: number,
  content: string,
): { readonly width: number; readonly height: number; readonly content: string } {
  const label = layoutTitle(title, measurer, size, unwrappedWidth);
  if (label.height === 0) return { width, height, content };
  const gap = label.height + gapBelow;
  const newWidth = Math.max(width, Math.ceil(label.width + 2 * pad));
  const shift = `translate(${svgNum((newWidth - width) / 2)},${svgNum(gap)})`;
  return {
    width: newWidth,
    height: Math.ceil(height + gap),
    content:
      drawTitle(label, newWidth / 2, pad + label.height / 2) +
      `<g transform="${shift}">${content}</g>`,
  };
}
