import type { TextMeasurer } from '../../engine/text-style';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { layoutPlainLabel, layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import type { TimelineModel, TimelinePeriod } from './model';

/** How wide labels may be. */
interface LabelWidths {
  readonly period: number;
  /** Long words make periods as wide as this before they are broken. */
  readonly widestPeriod: number;
  /** Without these, events are as wide as periods. */
  readonly events?: {
    /** What periods of that width leave them. */
    readonly beside: (periodWidth: number) => number;
    /** Long words make them as wide as this before they are broken. */
    readonly widest: number;
  };
}

interface TimelineLabels {
  readonly periods: ReadonlyMap<TimelinePeriod, PeriodLabels>;
  /** What they came to. */
  readonly periodWidth: number;
  readonly eventWidth: number;
}

interface PeriodLabels {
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
  const layOut = (
    lay: typeof layoutPlainLabel,
    periodWidth: number,
    eventWidth: number,
  ): TimelineLabels => {
    const labelsOf = ({ text, events }: TimelinePeriod): PeriodLabels => ({
      label: lay(text, measurer, fontSize, periodWidth),
      events: events.map((event) => lay(event, measurer, eventSize(fontSize), eventWidth)),
    });
    const labels = new Map(periods.map((period) => [period, labelsOf(period)]));
    return { periods: labels, periodWidth, eventWidth };
  };

  const { events: own } = widths;
  const ownWidth = own?.beside(widths.period) ?? widths.period;
  const wrapped = layOut(layoutPlainLabel, widths.period, ownWidth);
  const labels = [...wrapped.periods.values()];
  const widestOf = (list: readonly LabelLayout[]) =>
    list.reduce((widest, { width }) => Math.max(widest, width), 0);
  const widestEvent = widestOf(labels.flatMap(({ events }) => events));
  const widestPeriod = Math.max(widestOf(labels.map(({ label }) => label)), own ? 0 : widestEvent);
  if (widestPeriod <= widths.period && widestEvent <= wrapped.eventWidth) return wrapped;
  const width = Math.max(widths.period, Math.min(Math.ceil(widestPeriod), widths.widestPeriod));
  if (!own) return layOut(layoutPlainLabelHardWrap, width, width);
  const words = periods.flatMap(({ events }) =>
    events.map((event) => layoutPlainLabel(event, measurer, eventSize(fontSize), 1)),
  );
  const leastEvent = Math.min(Math.ceil(widestOf(words)), own.widest);
  return layOut(layoutPlainLabelHardWrap, width, Math.max(own.beside(width), leastEvent));
}
