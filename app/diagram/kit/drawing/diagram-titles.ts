import { withoutMath } from '../../engine/render-hooks';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { drawLabel } from './label-drawing';
import { layoutLabel } from './label-layout';
import type { LabelLayout } from './label-types';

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
