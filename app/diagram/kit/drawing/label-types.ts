import type { StyleBits } from '../../engine/text-style';
import type { MathDrawing } from '../../engine/type-module';

/** A piece of a label's line in one style. An icon or a formula has an empty text. */
export interface LabelRun {
  readonly text: string;
  readonly style: StyleBits;
  readonly width: number;
  /** The icon as the source names it: "fa:fa-user". */
  readonly icon?: string;
  readonly math?: MathDrawing;
}

export const isText = (run: LabelRun): boolean => run.icon === undefined && !run.math;

/** A label broken into lines and measured, ready to be drawn. Height 0 means that there is no label. */
export interface LabelLayout {
  readonly lines: readonly (readonly LabelRun[])[];
  readonly widths: readonly number[];
  readonly width: number;
  readonly height: number;
  /** The font size. */
  readonly size: number;
  readonly lineHeight: number;
  /** The height of every line, when a formula makes one taller than `lineHeight`. */
  readonly heights?: readonly number[];
}

export const emptyLabel: LabelLayout = {
  lines: [],
  widths: [],
  width: 0,
  height: 0,
  size: 0,
  lineHeight: 0,
};
