import { decodeEntities } from '../../engine/entities';
import { measurerOf } from '../../engine/measuring';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { IconHook, RenderOptions } from '../../engine/type-module';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { wrapPlainText } from '../../kit/drawing/plain-wrapping';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';

export const boxPadX = 12;
export const boxPadY = 10;
/** Between the name of a box and its data. */
export const dataGap = 6;

export interface EmSizes {
  readonly measurer: TextMeasurer;
  readonly icons: IconHook | undefined;
  readonly padding: number;
  readonly base: number;
  readonly nameSize: number;
  readonly laneSize: number;
  readonly dataSize: number;
}

export function readSizes(options: RenderOptions): EmSizes {
  const { fontSize: base = 16, padding = 8, icons } = options;
  return {
    measurer: measurerOf(options),
    icons,
    padding,
    base,
    nameSize: Math.round(base * 0.875),
    laneSize: Math.round(base * 0.8125),
    dataSize: Math.round(base * 0.75),
  };
}

export const boldLabel = (
  text: string,
  { measurer }: EmSizes,
  size: number,
  maxWidth = unwrappedWidth,
): LabelLayout => layoutLabel(text, false, measurer, size, maxWidth, StyleBits.bold);

/** Data as it is written, in lines no longer than so many digits. */
export function layoutData(text: string, { measurer, dataSize }: EmSizes, maxWidth?: number) {
  const digit = measurer.width('0', dataSize, StyleBits.monospace);
  const widest = maxWidth ?? longestDataLine * digit;
  return wrapPlainText(decodeEntities(text), measurer, dataSize, widest, StyleBits.monospace);
}

const longestDataLine = 48;
