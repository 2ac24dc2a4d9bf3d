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
import { axisSize, categoryGap, tallest, widest, type ChartPlan, type ChartTexts } from './texts';

/** About how far apart the ticks of numbers stand, on an axis at the left and on one at the bottom. */
const valueSpacing = { left: 56, bottom: 80 };
const placeSpacing = { left: 32, bottom: 80 };

const nearestTicks = 8;

export interface Tick {
  /** Where it stands, as a share of its axis. */
  readonly at: number;
  readonly label: LabelLayout;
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

/** The ticks of the x axis. Categories that would stand too close are left out. */
export function placeTicks(
  plan: ChartPlan,
  slots: Slots,
  { categories }: ChartTexts,
  length: number,
): readonly Tick[] {
  const { model, isHorizontal } = plan;
  if (model.xAxis.type === 'linear') return numberTicks(plan, model.xAxis, slots, length);
  const labelRoom = isHorizontal ? tallest(categories) : widest(categories) + categoryGap;
  const room = categories.length > 0 ? labelRoom : nearestTicks;
  const stride = Math.max(1, Math.ceil((room * slots.count) / length));
  return model.xAxis.categories.flatMap((_, index) =>
    index % stride === 0
      ? [{ at: (index + 0.5) / slots.count, label: categories[index] ?? emptyLabel }]
      : [],
  );
}

function numberTicks(
  plan: ChartPlan,
  axis: LinearAxis,
  { inset }: Slots,
  length: number,
): readonly Tick[] {
  const makeLabel = numberLabels(plan, plan.settings.xAxis.showLabel);
  const range = givenRange(axis);
  if (!range) return Number.isFinite(axis.min) ? [{ at: 0.5, label: makeLabel(axis.min) }] : [];
  const spacing = plan.isHorizontal ? placeSpacing.left : placeSpacing.bottom;
  return ticksIn(range, length, spacing).map((value) => ({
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
