import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import { arrowLength } from '../../layout/markers';
import type { Point } from '../../layout/route-points';
import type { TimelinePeriod } from './model';

/** Everything in its place, without title and margins. */
export interface TimelineLayout {
  readonly width: number;
  readonly height: number;
  readonly groups: readonly PlacedGroup[];
  /** From where the axis leads, and to the tip of its arrow. Without periods there is none. */
  readonly axis: readonly [from: Point, to: Point] | undefined;
}

export interface PlacedGroup {
  readonly name: string | undefined;
  /** Absent for the periods before the first section. */
  readonly section: LabelledBox | undefined;
  readonly periods: readonly PlacedPeriod[];
}

export interface PlacedPeriod {
  readonly period: TimelinePeriod;
  readonly box: LabelledBox;
  readonly events: readonly LabelledBox[];
  /** The lines from the period to its events, as the data of a path. */
  readonly links: string;
  /** Where it stands on the axis. */
  readonly dot: Point;
}

/** A label in the middle of its box. */
export interface LabelledBox {
  readonly label: LabelLayout;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const boxPadding = { x: 12, y: 8 };
/** When nothing limits the drawing, periods with long words may be so wide. */
export const widestPeriodLabel = 216;
/** Between two columns, two rows, and boxes and the axis. */
export const gap = 20;
export const eventGap = 8;
export const sectionGap = 8;
/** How far the axis leads on behind the last period, with its arrow. */
export const axisEnd = 12 + arrowLength;

export const boxWidth = (labelWidth: number): number => labelWidth + 2 * boxPadding.x;

/** As high as its label, but never lower than one line. */
export const boxHeight = (label: LabelLayout, fontSize: number): number =>
  Math.max(label.height, Math.round(fontSize * 1.5)) + 2 * boxPadding.y;

export const sectionLabel = (
  name: string,
  width: number,
  measurer: TextMeasurer,
  fontSize: number,
): LabelLayout =>
  layoutPlainLabelHardWrap(name, measurer, fontSize, width - 2 * boxPadding.x, StyleBits.bold);
