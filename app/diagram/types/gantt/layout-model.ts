import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { wholePixels } from '../../kit/drawing/drawing-frame';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { labelLine } from '../../kit/drawing/label-lines';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import {
  clampToMaxWidth,
  labelWrapWidth,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { dateWidth, layoutDates, type AxisDate } from './axis-dates';
import { addMonths } from './calendar';
import type { GanttModel } from './model';
import {
  placeMarkers,
  placeOf,
  placeShades,
  placeTask,
  type PlacedMarker,
  type PlacedTask,
  type Axis,
  type Stretch,
} from './placement';
import { layoutRows, type SectionBand } from './rows';
import { GanttSchedule, type ScheduledTask } from './schedule';
import { readSettings, type GanttSettings } from './settings';

const titleGap = 16;
const widestSectionLabel = 180;
const sectionGap = 24;
const narrowestPlot = 240;
const narrowestChart = 280;
/** For the sake of long labels the axis may be even shorter, in so many steps. */
const shortestPlot = 160;
const mostPasses = 4;
const leastRightMargin = 16;
/** Above the labels of markers. */
export const markerGap = 4;
/** In longer charts a day is too narrow to be shaded. */
const mostShadedMonths = 72;

/** Where everything in a chart stands. */
export interface GanttLayout {
  readonly settings: GanttSettings;
  readonly title: LabelLayout;
  readonly width: number;
  readonly height: number;
  readonly plot: Plot;
  readonly sections: readonly PlacedSection[];
  /** Days on which nobody works. */
  readonly shades: readonly Stretch[];
  readonly gridLines: readonly number[];
  readonly dates: readonly AxisDate[];
  readonly tasks: readonly PlacedTask[];
  readonly rows: ReadonlyMap<PlacedTask, number>;
  readonly markers: readonly PlacedMarker[];
  /** Where the day's line stands, when it lies in the chart. */
  readonly today: number | undefined;
}

/** Where the rows and the time axis lie. */
export interface Plot extends Axis {
  /** Where the lines of the grid begin: at the first row or above it. */
  readonly gridTop: number;
  readonly top: number;
  readonly bottom: number;
}

export interface PlacedSection extends SectionBand {
  readonly label: LabelLayout;
  readonly top: number;
  readonly height: number;
  /** By which the sections take turns. */
  readonly style: number;
}

/** Nothing for a chart whose tasks have no times: there is no axis then. */
export function layoutGantt(
  model: GanttModel,
  config: DiagramConfig,
  options: RenderOptions,
  now: number,
): GanttLayout | undefined {
  const schedule = new GanttSchedule(model, now);
  const range = rangeOf(schedule.tasks);
  if (!range) return undefined;

  const { fontSize = 16, padding = 8 } = options;
  const settings = readSettings(model, config, options);
  const measurer = measurerOf(options);
  const title = layoutTitle(model.title, measurer, fontSize, labelWrapWidth(options));
  const isMarker = ({ task }: ScheduledTask) => task.tags.has('vert');
  const bars = schedule.tasks.filter((scheduled) => !isMarker(scheduled));
  const sectionLabels = new Map(
    bars.map(({ task: { section } }) => [
      section,
      layoutLabel(section, false, measurer, settings.sectionFontSize, widestSectionLabel),
    ]),
  );
  const widest = layoutAxis(range, [...sectionLabels.values()], settings, options);

  const labelOf = ({ task }: ScheduledTask) => {
    const text = task.title.replace(/<br\s*\/?>/gi, ' ');
    const label = layoutLabel(text, false, measurer, settings.fontSize, unwrappedWidth);
    return label.height === 0 ? label : labelLine(label, 0);
  };
  const { labelEnd } = widest;
  const placeTasks = (axis: Axis) =>
    bars.map((task) => placeTask(task, labelOf(task), axis, settings.barHeight, labelEnd));
  const { axis, placed } = options.maxWidth
    ? makeRoomForLabels(widest.axis, labelEnd, placeTasks)
    : { axis: widest.axis, placed: placeTasks(widest.axis) };
  const { rows, bands, count } = layoutRows(placed, model.displayMode === 'compact');
  const head = padding + (title.height && title.height + titleGap);
  const plot: Plot = { ...axis, ...heightsOf(settings, head, count) };
  const sections = bands.map((band) => ({
    ...band,
    label: sectionLabels.get(band.name) ?? emptyLabel,
    top: plot.top + band.firstRow * settings.rowHeight,
    height: band.rowCount * settings.rowHeight,
    style: band.section % settings.sectionStyles,
  }));

  const markers = placeMarkers(
    schedule.tasks.filter((scheduled) => isMarker(scheduled) && scheduled.endTime !== undefined),
    labelOf,
    axis,
    padding,
  );
  const { gridLines, dates } = layoutDates(axis, settings, measurer);
  const reach = Math.max(
    labelEnd,
    padding + title.width,
    ...dates.map(({ x, width }) => x + width / 2),
    ...[...placed, ...markers].map(({ labelX, label }) => labelX + label.width / 2),
  );
  const markerRows = Math.max(0, ...markers.map(({ labelRow }) => labelRow + 1));
  const foot = settings.axisHeight + (markerRows && markerGap + markerRows * settings.markerHeight);
  const { start, end } = axis;
  const isNow = start < end && now >= start && now <= end;
  const hasFreeDays = model.excludes.size > 0 || model.includes.size > 0;
  const isShaded = hasFreeDays && addMonths(start, mostShadedMonths) > end;
  return {
    settings,
    title,
    width: wholePixels(reach + padding),
    height: wholePixels(plot.bottom + foot + padding),
    plot,
    sections,
    shades: isShaded ? placeShades(schedule, plot) : [],
    gridLines,
    dates,
    tasks: placed,
    rows,
    markers,
    today: isNow ? placeOf(now, plot) : undefined,
  };
}

/** From the first start to the last end. */
function rangeOf(tasks: readonly ScheduledTask[]): readonly [number, number] | undefined {
  const dated = tasks.filter(({ endTime }) => endTime !== undefined);
  const start = dated.reduce(
    (first, { startTime = first }) => Math.min(first, startTime),
    Infinity,
  );
  const end = dated.reduce((last, { endTime = last }) => Math.max(last, endTime), -Infinity);
  return dated.length > 0 ? [start, end] : undefined;
}

/** Leaves room for the names of the sections on the left, and for half a date on both sides. */
function layoutAxis(
  range: readonly [number, number],
  sectionLabels: readonly LabelLayout[],
  settings: GanttSettings,
  options: RenderOptions,
): { readonly axis: Axis; readonly labelEnd: number } {
  const { padding = 8 } = options;
  const [start, end] = range;
  const measurer = measurerOf(options);
  const dateHalf = Math.max(...range.map((time) => dateWidth(time, settings, measurer))) / 2;
  const sectionWidth = Math.max(0, ...sectionLabels.map(({ width }) => width));
  const sectionRoom = sectionWidth && sectionWidth + sectionGap;
  const left = padding + (settings.leftPadding ?? Math.max(sectionRoom, dateHalf));
  const margin = settings.rightPadding ?? Math.max(leastRightMargin, dateHalf);
  const total = clampToMaxWidth(options, settings.useWidth, narrowestChart);
  const right = left + Math.max(narrowestPlot, total - left - margin - padding);
  return { axis: { left, right, start, end }, labelEnd: right + margin };
}

/** Shortens the axis as long as labels would make the chart wider than its place. */
function makeRoomForLabels(
  widest: Axis,
  labelEnd: number,
  placeTasks: (axis: Axis) => readonly PlacedTask[],
): { readonly axis: Axis; readonly placed: readonly PlacedTask[] } {
  let axis = widest;
  let placed = placeTasks(axis);
  for (let pass = 0; pass < mostPasses; pass++) {
    const reach = Math.max(...placed.map(({ extent: [, right] }) => right));
    const right = Math.max(axis.left + shortestPlot, axis.right - (reach - labelEnd));
    if (right >= axis.right) break;
    axis = { ...axis, right };
    placed = placeTasks(axis);
  }
  return { axis, placed };
}

/** `head` is the height above the axis or, without one at the top, above the rows. */
function heightsOf(settings: GanttSettings, head: number, rowCount: number) {
  const { topAxis, axisHeight, rowHeight, topPadding, gridLineStartPadding } = settings;
  const natural = head + (topAxis ? axisHeight : 0);
  const top = Math.max(natural, topPadding ?? 0);
  const lift = (topPadding ?? 0) - (gridLineStartPadding ?? Infinity);
  const gridTop = top - Math.max(0, Math.min(lift, top - natural));
  return { gridTop, top, bottom: top + Math.max(rowCount, 1) * rowHeight };
}
