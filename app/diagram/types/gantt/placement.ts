import type { LabelLayout } from '../../kit/drawing/label-types';
import { addDays, startOfDay } from './calendar';
import type { GanttSchedule, ScheduledTask } from './schedule';

/** Where the time axis lies, and from when to when it leads. */
export interface Axis {
  readonly left: number;
  readonly right: number;
  readonly start: number;
  readonly end: number;
}

/** A part of the time axis. */
export type Stretch = readonly [left: number, right: number];

export interface PlacedTask {
  readonly scheduled: ScheduledTask;
  readonly label: LabelLayout;
  /** Nothing for a task without times. */
  readonly bar: Stretch | undefined;
  /** The middle of the label. */
  readonly labelX: number;
  readonly isLabelInside: boolean;
  /** What bar and label take of the row. */
  readonly extent: Stretch;
}

/** A line through the whole chart, with its label below the axis. */
export interface PlacedMarker {
  readonly scheduled: ScheduledTask;
  readonly label: LabelLayout;
  readonly x: number;
  /** The middle of the label, and its row. */
  readonly labelX: number;
  readonly labelRow: number;
}

/** Between a label and the next one, or the bar beside it. */
const labelGap = 8;
const shortestBar = 2;

/** Where a time stands on the axis. */
export function placeOf(time: number, { left, right, start, end }: Axis): number {
  const share = end > start ? (time - start) / (end - start) : 0.5;
  return left + share * (right - left);
}

/** The label stands on the bar, else beside it: on the right unless there is room only on the left. */
export function placeTask(
  scheduled: ScheduledTask,
  label: LabelLayout,
  axis: Axis,
  barHeight: number,
  /** How far labels may reach without widening the chart. */
  labelEnd: number,
): PlacedTask {
  const bar = barOf(scheduled, axis, barHeight);
  const beside = (labelLeft: number): PlacedTask => {
    const labelX = labelLeft + label.width / 2;
    const [left, right] = bar ?? [labelLeft, labelLeft];
    const extent: Stretch = [
      Math.min(left, labelLeft - labelGap),
      Math.max(right, labelLeft + label.width + labelGap),
    ];
    return { scheduled, label, bar, labelX, isLabelInside: false, extent };
  };
  if (!bar) return beside(axis.left + labelGap);
  const [left, right] = bar;
  const isMilestone = scheduled.task.tags.has('milestone');
  if (!isMilestone && label.width + 2 * labelGap <= right - left) {
    const labelX = (left + right) / 2;
    return { scheduled, label, bar, labelX, isLabelInside: true, extent: bar };
  }
  const fitsRight = right + labelGap + label.width <= labelEnd;
  const leftPlace = left - labelGap - label.width;
  return beside(fitsRight || leftPlace < axis.left ? right + labelGap : leftPlace);
}

function barOf(
  { task, startTime, endTime, renderEndTime }: ScheduledTask,
  axis: Axis,
  barHeight: number,
): Stretch | undefined {
  if (startTime === undefined || endTime === undefined) return undefined;
  const left = placeOf(startTime, axis);
  if (task.tags.has('milestone')) {
    const middle = (left + placeOf(endTime, axis)) / 2;
    return [middle - barHeight / 2, middle + barHeight / 2];
  }
  return [left, Math.max(placeOf(renderEndTime ?? endTime, axis), left + shortestBar)];
}

/** Labels that would cover each other stand in rows. */
export function placeMarkers(
  markers: readonly ScheduledTask[],
  labelOf: (scheduled: ScheduledTask) => LabelLayout,
  axis: Axis,
  padding: number,
): readonly PlacedMarker[] {
  const rowEnds: number[] = [];
  const startOf = ({ startTime = 0 }: ScheduledTask) => startTime;
  return markers
    .toSorted((one, other) => startOf(one) - startOf(other))
    .map((scheduled) => {
      const label = labelOf(scheduled);
      const x = placeOf(startOf(scheduled), axis);
      const labelX = Math.max(padding + label.width / 2, x);
      const free = rowEnds.findIndex((end) => end + labelGap <= labelX - label.width / 2);
      const labelRow = free < 0 ? rowEnds.length : free;
      rowEnds[labelRow] = labelX + label.width / 2;
      return { scheduled, label, x, labelX, labelRow };
    });
}

/** The stretches of days on which nobody works. */
export function placeShades(schedule: GanttSchedule, axis: Axis): readonly Stretch[] {
  const shades: Stretch[] = [];
  let first: number | undefined;
  for (let day = axis.start; day <= axis.end || first !== undefined; day = addDays(day, 1)) {
    const isFree = day <= axis.end && schedule.isInvalidDate(day);
    if (isFree) first ??= startOfDay(day);
    else if (first !== undefined) {
      const left = Math.max(axis.left, placeOf(first, axis));
      const right = Math.min(axis.right, placeOf(startOfDay(day), axis));
      if (right > left) shades.push([left, right]);
      first = undefined;
    }
  }
  return shades;
}
