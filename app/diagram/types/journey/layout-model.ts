import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import { layoutPlainLabel, layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import { actorsOf, type JourneyModel, type JourneyTask } from './model';

export const faceRadius = 11;
export const dotRadius = 5;
const mostScore = 5;
/** What the numbers of the scores take. */
const scaleWidth = 24;
export const boxPadding = { x: 10, y: 8 };

const label = { narrowest: 64, usual: 124, widest: 200 };
const columnGap = 12;
const bandPadding = 6;
const rowHeight = 26;
const widestDotGap = 13;
const gap = 16;
const legendGap = 20;
/** From where an item of the legend begins to its text. */
export const legendLabelStart = 16;
const legendRowGap = 4;
const narrowestLegend = 240;

/** The tasks side by side over the grid of their scores, without title and margins. */
export interface JourneyLayout {
  readonly width: number;
  readonly height: number;
  /** Where the first column begins, and how far the last one reaches from there. */
  readonly start: number;
  readonly columns: number;
  /** The heights of the scores from 1 on. */
  readonly scoreHeights: readonly number[];
  readonly runs: readonly SectionRun[];
  readonly tasks: readonly PlacedTask[];
  readonly columnWidth: number;
  readonly boxTop: number;
  readonly boxHeight: number;
  readonly labelHeight: number;
  readonly legend: readonly LegendItem[];
}

/** Neighbouring tasks of one section, under its name if it has one. */
export interface SectionRun {
  readonly name: string;
  readonly tasks: readonly PlacedTask[];
  readonly label: LabelLayout;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

export interface PlacedTask {
  readonly task: JourneyTask;
  readonly label: LabelLayout;
  readonly left: number;
  /** The middle of its column, and the height of its score. */
  readonly x: number;
  readonly y: number;
  readonly dots: readonly ActorDot[];
}

interface ActorDot {
  readonly name: string;
  readonly colour: number;
  readonly x: number;
}

export interface LegendItem {
  readonly name: string;
  readonly label: LabelLayout;
  /** Its left end and its middle. */
  readonly x: number;
  readonly y: number;
}

export const taskSize = (fontSize: number): number => Math.round(fontSize * 0.875);

const lineHeight = (size: number) => Math.round(size * 1.5);

export function layoutJourney(
  model: JourneyModel,
  measurer: TextMeasurer,
  fontSize: number,
  /** The width that it should fit into, if any can. */
  room: number,
): JourneyLayout {
  const { tasks } = model;
  const size = taskSize(fontSize);
  const leastHeight = lineHeight(size);
  const labels = taskLabels(tasks, measurer, fontSize, room);
  const columnWidth = labels.width + 2 * boxPadding.x;
  const pitch = columnWidth + columnGap;
  const columns = Math.max(0, tasks.length * pitch - columnGap);
  const actors = actorsOf(model);
  const legend = layoutLegend(actors, Math.max(columns, narrowestLegend), measurer, size);
  const width = tasks.length > 0 ? scaleWidth + Math.max(columns, legend.width) : 0;
  const start = (width + scaleWidth - columns) / 2;

  const runs = sectionRuns(tasks).map(({ name, from, count }) => {
    const runWidth = count * pitch - columnGap;
    const wrapWidth = runWidth - 2 * boxPadding.x;
    const band = layoutPlainLabelHardWrap(name, measurer, fontSize, wrapWidth, StyleBits.bold);
    return { name, from, count, label: band, left: start + from * pitch, width: runWidth };
  });
  const bandHeight = Math.max(
    0,
    ...runs.map(({ name, label: band }) =>
      name ? Math.max(band.height, leastHeight) + 2 * bandPadding : 0,
    ),
  );
  const boxTop = bandHeight && bandHeight + bandPadding;
  const labelHeight = Math.max(leastHeight, ...labels.labels.map(({ height }) => height));
  const boxHeight = labelHeight + (actors.length > 0 ? gap : 0) + 2 * boxPadding.y;
  const bestScore = boxTop + boxHeight + faceRadius + gap;
  const heightOf = (score: number) => bestScore + (mostScore - score) * rowHeight;

  const placed = tasks.map((task, index): PlacedTask => {
    const left = start + index * pitch;
    const x = left + columnWidth / 2;
    return {
      task,
      label: labels.labels[index] ?? emptyLabel,
      left,
      x,
      y: heightOf(Number.isNaN(task.score) ? 3 : task.score),
      dots: placeDots(task.people, actors, x, columnWidth),
    };
  });
  const legendTop = heightOf(1) + faceRadius + gap;
  const legendLeft = start + (columns - legend.width) / 2;
  const bottom = actors.length > 0 ? legendTop + legend.height : heightOf(1) + faceRadius;
  return {
    width,
    height: tasks.length > 0 ? bottom : 0,
    start,
    columns,
    scoreHeights: [1, 2, 3, 4, 5].map(heightOf),
    runs: runs.map((run) => ({
      ...run,
      height: bandHeight,
      tasks: placed.slice(run.from, run.from + run.count),
    })),
    tasks: placed,
    columnWidth,
    boxTop,
    boxHeight,
    labelHeight,
    legend: legend.items.map((item) => ({
      ...item,
      x: legendLeft + item.x,
      y: legendTop + item.y,
    })),
  };
}

/** Side by side around the middle of a column, closer together where they are many. */
function placeDots(
  people: readonly string[],
  actors: readonly string[],
  middle: number,
  columnWidth: number,
): readonly ActorDot[] {
  const gaps = people.length - 1;
  const room = columnWidth - 2 * boxPadding.x - 2 * dotRadius;
  const step = Math.min(widestDotGap, room / Math.max(gaps, 1));
  return people.map((name, index) => ({
    name,
    colour: actors.indexOf(name),
    x: middle + (index - gaps / 2) * step,
  }));
}

/** Columns are as wide as usual; narrower where that makes them fit, wider for long words. */
function taskLabels(
  tasks: readonly JourneyTask[],
  measurer: TextMeasurer,
  fontSize: number,
  room: number,
) {
  const size = taskSize(fontSize);
  const layOut = (lay: typeof layoutPlainLabel, width: number) => ({
    labels: tasks.map(({ name }) => lay(name, measurer, size, width)),
    width,
  });
  const widestOf = (labels: readonly LabelLayout[]) =>
    Math.max(0, ...labels.map(({ width }) => width));

  const fitted = Math.floor(
    (room - scaleWidth + columnGap) / tasks.length - columnGap - 2 * boxPadding.x,
  );
  if (fitted >= label.narrowest && fitted < label.usual) {
    const narrow = layOut(layoutPlainLabel, fitted);
    const sections = tasks.map(({ section }) =>
      layoutPlainLabel(section, measurer, fontSize, fitted, StyleBits.bold),
    );
    if (widestOf([...narrow.labels, ...sections]) <= fitted) return narrow;
  }
  const wrapped = layOut(layoutPlainLabel, label.usual);
  const widest = widestOf(wrapped.labels);
  if (widest <= label.usual) return wrapped;
  return layOut(layoutPlainLabelHardWrap, Math.min(Math.ceil(widest), label.widest));
}

function sectionRuns(tasks: readonly JourneyTask[]) {
  const runs: { readonly name: string; readonly from: number; count: number }[] = [];
  for (const [index, { section }] of tasks.entries()) {
    const last = runs.at(-1);
    if (last?.name === section) last.count++;
    else runs.push({ name: section, from: index, count: 1 });
  }
  return runs;
}

/** The people in rows that are no wider than the place. */
function layoutLegend(
  actors: readonly string[],
  place: number,
  measurer: TextMeasurer,
  size: number,
) {
  const items: LegendItem[] = [];
  let x = 0;
  let top = 0;
  let rowBottom = 0;
  let width = 0;
  for (const name of actors) {
    const text = layoutPlainLabelHardWrap(name, measurer, size, place - legendLabelStart);
    const itemWidth = legendLabelStart + text.width;
    const height = Math.max(text.height, lineHeight(size));
    if (x > 0 && x + itemWidth > place) {
      x = 0;
      top = rowBottom + legendRowGap;
    }
    items.push({ name, label: text, x, y: top + height / 2 });
    rowBottom = Math.max(rowBottom, top + height);
    width = Math.max(width, x + itemWidth);
    x += itemWidth + legendGap;
  }
  return { items, width, height: rowBottom };
}
