import type { TextMeasurer } from '../../engine/text-style';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { layoutPlainLabel, layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import type { TimelineModel, TimelinePeriod } from './model';

/** How wide labels may be. */
interface LabelWidths {
  readonly period: number;
  /** Long words make periods as wide as this before they are broken. */
  readonly widestPeriod: number;
  /** What periods of that width leave to events. They are as wide as periods when this is absent. */
  readonly event?: (periodWidth: number) => number;
}

export interface TimelineLabels {
  readonly periods: ReadonlyMap<TimelinePeriod, PeriodLabels>;
  /** What they came to. */
  readonly periodWidth: number;
  readonly eventWidth: number;
}

export interface PeriodLabels {
  readonly label: LabelLayout;
  readonly events: readonly LabelLayout[];
}

export const eventSize = (fontSize: number): number => Math.round(fontSize * 0.875);

export function layoutLabels(
  { groups }: TimelineModel,
  measurer: TextMeasurer,
  fontSize: number,
  widths: LabelWidths,
): TimelineLabels {
  const periods = groups.flatMap((group) => group.periods);
  const layOut = (lay: typeof layoutPlainLabel, periodWidth: number): TimelineLabels => {
    const eventWidth = widths.event?.(periodWidth) ?? periodWidth;
    const labelsOf = ({ text, events }: TimelinePeriod): PeriodLabels => ({
      label: lay(text, measurer, fontSize, periodWidth),
      events: events.map((event) => lay(event, measurer, eventSize(fontSize), eventWidth)),
    });
    const labels = new Map(periods.map((period) => [period, labelsOf(period)]));
    return { periods: labels, periodWidth, eventWidth };
  };

  const wrapped = layOut(layoutPlainLabel, widths.period);
  const labels = [...wrapped.periods.values()];
  const widestOf = (list: readonly LabelLayout[]) =>
    list.reduce((widest, { width }) => Math.max(widest, width), 0);
  const widestEvent = widestOf(labels.flatMap(({ events }) => events));
  const widestPeriod = Math.max(
    widestOf(labels.map(({ label }) => label)),
    widths.event === undefined ? widestEvent : 0,
  );
  if (widestPeriod <= widths.period && widestEvent <= wrapped.eventWidth) return wrapped;
  const width = Math.max(widths.period, Math.min(Math.ceil(widestPeriod), widths.widestPeriod));
  return layOut(layoutPlainLabelHardWrap, width);
}
