import { layoutLabel } from '../../kit/drawing/label-layout';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import type { LinearAxis } from './model';
import {
  givenRange,
  shareOf,
  ticksIn,
  valueRange,
  widenToTicks,
  type Range,
  type Slots,
} from './scales';
import { axisSize, type ChartPlan } from './texts';

/** About how far apart the ticks of numbers stand, on an axis at the left and on one at the bottom. */
const valueSpacing = { left: 56, bottom: 80 };
const placeSpacing = { left: 32, bottom: 80 };

export interface Tick {
  /** Where it stands, as a share of its axis. */
  readonly at: number;
  readonly label: LabelLayout;
  /** How much further from the axis its label stands. */
  readonly drop?: number;
  /** The label is read from below. */
  readonly isTurned?: boolean;
}

/** The ticks of the values on an axis of that length, and what it reaches over. */
export function valueTicks(
  plan: ChartPlan,
  length: number,
): { readonly range: Range; readonly ticks: readonly Tick[] } {
  const { model, settings, isHorizontal } = plan;
  const spacing = isHorizontal ? valueSpacing.bottom : valueSpacing.left;
  const given = givenRange(model.yAxis);
  const { range, ticks } = given
    ? { range: given, ticks: ticksIn(given, length, spacing) }
    : widenToTicks(valueRange(model), length, spacing);
  const makeLabel = numberLabels(plan, settings.yAxis.showLabel);
  return {
    range,
    ticks: ticks.map((value) => ({ at: shareOf(value, range), label: makeLabel(value) })),
  };
}

/** The ticks of an x axis that counts. Where all points are whole numbers, half years would only puzzle. */
export function numberTicks(
  plan: ChartPlan,
  axis: LinearAxis,
  { count, inset }: Slots,
  length: number,
): readonly Tick[] {
  const makeLabel = numberLabels(plan, plan.settings.xAxis.showLabel);
  const range = givenRange(axis);
  if (!range) return Number.isFinite(axis.min) ? [{ at: 0.5, label: makeLabel(axis.min) }] : [];
  const spacing = plan.isHorizontal ? placeSpacing.left : placeSpacing.bottom;
  const distance = (range.to - range.from) / Math.max(1, count - 1);
  const hasWholePoints = Number.isInteger(range.from) && Number.isInteger(distance);
  return ticksIn(range, length, spacing)
    .filter((value) => !hasWholePoints || Number.isInteger(value))
    .map((value) => ({
      at: inset + shareOf(value, range) * (1 - 2 * inset),
      label: makeLabel(value),
    }));
}

const numberLabels =
  ({ measurer, fontSize }: ChartPlan, isShown: boolean) =>
  (value: number) =>
    isShown
      ? layoutLabel(String(value), false, measurer, axisSize(fontSize), unwrappedWidth)
      : emptyLabel;
