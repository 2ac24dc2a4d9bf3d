import type { TextMeasurer } from '../../engine/text-style';
import { formatAxisDate } from './axis-format';
import { placeOf, type Axis } from './placement';
import type { GanttSettings } from './settings';
import { autoTicks, explicitTicks } from './ticks';

/** A date under its line of the grid. */
export interface AxisDate {
  readonly text: string;
  /** Its middle. */
  readonly x: number;
  readonly width: number;
}

/** Between two dates. */
const leastGap = 8;
const usualGap = 24;
const fewestDates = 2;
const mostDates = 10;
const closestLines = 3;

type DateSettings = Pick<GanttSettings, 'axisFormat' | 'axisFontSize' | 'tickInterval' | 'weekday'>;

export const dateWidth = (time: number, settings: DateSettings, measurer: TextMeasurer): number =>
  measurer.width(formatAxisDate(settings.axisFormat, time), settings.axisFontSize, 0);

/** The lines of the grid from start to end, and the dates that find room below them. */
export function layoutDates(
  axis: Axis,
  settings: DateSettings,
  measurer: TextMeasurer,
): { readonly gridLines: readonly number[]; readonly dates: readonly AxisDate[] } {
  const { tickInterval, weekday, axisFormat, axisFontSize } = settings;
  const { start, end, left, right } = axis;
  const width = right - left;
  const widest = Math.max(...[start, end].map((time) => dateWidth(time, settings, measurer)));
  const count = Math.floor(width / (widest + usualGap));
  const ticks =
    explicitTicks(tickInterval, weekday, start, end, Math.ceil(width / closestLines)) ??
    severalTicks(start, end, Math.max(fewestDates, Math.min(count, mostDates)));

  const gridLines = ticks.map((tick) => placeOf(tick, axis));
  // Writing dates that are longer than the axis would take long, and a second one has no room anyway.
  const dated = widest > width ? ticks.slice(0, 1) : ticks;
  const dates: AxisDate[] = [];
  for (const [index, tick] of dated.entries()) {
    const text = formatAxisDate(axisFormat, tick);
    if (text === dates.at(-1)?.text) continue;
    dates.push({ text, x: gridLines[index] ?? 0, width: measurer.width(text, axisFontSize, 0) });
  }
  return { gridLines, dates: thinnedOut(dates) };
}

/** About so many ticks; more, where only one would be left: one date alone doesn't tell how long anything takes. */
function severalTicks(start: number, end: number, count: number): readonly number[] {
  const ticks = autoTicks(start, end, count);
  return ticks.length < fewestDates && count < mostDates
    ? severalTicks(start, end, count + 1)
    : ticks;
}

/** Every second date, or every third and so on, as soon as they find room: uneven gaps would look like a meaning. */
function thinnedOut(dates: readonly AxisDate[]): readonly AxisDate[] {
  const fits = ({ x, width }: AxisDate, next: AxisDate) =>
    next.x - x >= (width + next.width) / 2 + leastGap;
  for (let step = 1; ; step++) {
    const kept = dates.filter((_, index) => index % step === 0);
    if (kept.slice(1).every((date, index) => fits(kept[index] ?? date, date))) return kept;
  }
}
