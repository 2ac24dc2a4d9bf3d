import { DravikError } from '../../engine/dravik-error';
import { measurerOf } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import type { Legend } from '../../kit/drawing/legend';
import { clampToMaxWidth } from '../../kit/drawing/responsive-fitting';
import { namesBelowBars, namesBesideBars, placeTicks, type CategoryNames } from './categories';
import type { XyChartModel } from './model';
import { slotsOf, type Slots } from './scales';
import type { PlotArea } from './series';
import type { XyChartSettings } from './settings';
import {
  axisSize,
  layoutTexts,
  legendGap,
  lineHeight,
  smallSize,
  widest,
  type ChartPlan,
  type ChartTexts,
} from './texts';
import { valueTicks, type Tick } from './ticks';

const leastWidth = 240;
/** A chart that is made narrower keeps at least this share of its height. */
const leastHeightShare = 0.6;
/** What texts around upright bars leave them of that height. */
const leastPlotShare = 0.6;
/** How many times higher than usual a chart of lying bars may become. */
const mostGrowth = 2;
/** How many times wider than its place a chart may be. */
const mostShrunk = 1.3;
const titleGap = 12;
const usualTickLength = 4;
/** Between an axis and its labels, and between those and its title. */
export const leftGap = 6;
export const bottomGap = 4;

/** Between the names of lying bars. */
const rowGap = 6;

const airBelowLegend = 8;
const pointLabelGap = 12;
const dataLabelGap = 8;
/** At most this share of the width is kept free for labels at the right of lying bars. */
const mostLabelRoom = 0.25;

export interface XyChartLayout {
  readonly width: number;
  readonly height: number;
  /** Without a legend below it. */
  readonly chartHeight: number;
  readonly texts: ChartTexts;
  readonly area: PlotArea;
  readonly left: DrawnAxis;
  readonly bottom: DrawnAxis;
  /** As much of the legend as there is room for, and its corner. */
  readonly legend: Legend;
  readonly legendPlace: { readonly x: number; readonly y: number };
}

interface DrawnAxis {
  readonly ticks: readonly Tick[];
  readonly tickLength: number;
}

/** Lays a chart out for its place; a bit too wide for it, and so shrunk, where the names of bars find room only then. */
export function layoutXyChart(
  model: XyChartModel,
  settings: XyChartSettings,
  options: RenderOptions,
): XyChartLayout {
  if (model.plots.length === 0) {
    const message = 'No Plot to render, please provide a plot with some data';
    throw new DravikError(message, 'semantic', { type: 'xychart' });
  }
  const { fontSize = 16, padding = 8 } = options;
  const isHorizontal = model.orientation
    ? model.orientation === 'horizontal'
    : settings.isHorizontal;
  const measurer = measurerOf(options);
  const slots = slotsOf(model);
  const layOut = (width: number) => {
    const height = Math.round(settings.height * Math.max(leastHeightShare, width / settings.width));
    const plan = { model, settings, isHorizontal, width, height, padding, fontSize, measurer };
    return layOutPlan(plan, slots);
  };
  const width = clampToMaxWidth(options, settings.width, leastWidth);
  const layout = layOut(width);
  const wider = Math.min(settings.width, Math.round(mostShrunk * width));
  if (layout.hasAllNames || wider < slots.count * axisSize(fontSize)) return layout;
  const shrunk = layOut(wider);
  return shrunk.hasAllNames ? shrunk : layout;
}

function layOutPlan(
  plan: ChartPlan,
  slots: Slots,
): XyChartLayout & { readonly hasAllNames: boolean } {
  const { settings, isHorizontal, width, height: lowHeight, padding } = plan;
  const texts = layoutTexts(plan);
  const leftOf = (ticks: readonly Tick[]) =>
    padding +
    withGap(texts.left.title.height, leftGap) +
    withGap(widest(ticks.map(({ label }) => label)), leftGap) +
    tickLengthOf(texts.left);
  const aboutLength = () =>
    width - padding - leftOf(valueTicks(plan, lowHeight).ticks) - texts.legendRoom;
  const names = isHorizontal ? namesBesideBars(plan) : namesBelowBars(plan, slots, aboutLength());

  const top = padding + withGap(texts.title.height, titleGap) + roomAbove(plan, texts);
  const aroundPlot = top + roomBelow(plan, texts, names) + padding;
  // A chart grows rather than lose the names of lying bars, or have hardly any room for bars.
  const leastPlot = isHorizontal ? slots.count * (names.room + rowGap) : leastPlotShare * lowHeight;
  const mostHeight = (isHorizontal ? mostGrowth : 1) * settings.height;
  const chartHeight = Math.max(lowHeight, Math.min(mostHeight, Math.ceil(aroundPlot + leastPlot)));
  const plotHeight = Math.max(1, chartHeight - aroundPlot);
  const valuesAtLeft = isHorizontal ? undefined : valueTicks(plan, plotHeight);
  const leftTicks = valuesAtLeft?.ticks ?? placeTicks(plan, slots, names, plotHeight);
  const left = leftOf(leftTicks);
  const rightRoom = isHorizontal ? roomAtTheRight(plan, texts) : 0;
  const besideLegend = texts.legendRoom + rightRoom;
  const fullWidth = Math.max(1, width - padding - left - besideLegend);

  const values = valuesAtLeft ?? valueTicks(plan, fullWidth);
  const bottomTicks = isHorizontal ? values.ticks : placeTicks(plan, slots, names, fullWidth);
  const overhang = bottomTicks.reduce(
    (most, { at, label, isTurned }) =>
      Math.max(most, (at - 1) * fullWidth + (isTurned ? label.height : label.width) / 2),
    0,
  );
  const plotWidth = besideLegend > 0 ? fullWidth : Math.max(1, fullWidth - overhang);
  const area: PlotArea = {
    isHorizontal,
    left,
    top,
    width: plotWidth,
    height: plotHeight,
    range: values.range,
    slots,
  };
  return {
    width,
    chartHeight,
    texts,
    area,
    left: { ticks: leftTicks, tickLength: tickLengthOf(texts.left) },
    bottom: { ticks: bottomTicks, tickLength: tickLengthOf(texts.bottom) },
    ...placeLegend(texts, area, width, chartHeight, rightRoom),
    hasAllNames: isHorizontal || names.areComplete || names.labels.length === 0,
  };
}

/** In the middle beside the plot, as much of it as there is room for, or below the chart, which grows. */
function placeLegend(
  { legend, isLegendBelow }: ChartTexts,
  { left, top, width: plotWidth, height: plotHeight }: PlotArea,
  width: number,
  chartHeight: number,
  rightRoom: number,
): Pick<XyChartLayout, 'height' | 'legend' | 'legendPlace'> {
  if (isLegendBelow) {
    const legendPlace = { x: (width - legend.width) / 2, y: chartHeight };
    return { height: chartHeight + legend.height + airBelowLegend, legend, legendPlace };
  }
  const legendTop = top + Math.max(0, (plotHeight - legend.height) / 2);
  const entries = legend.entries.filter(({ bottom }) => legendTop + bottom <= chartHeight);
  return {
    height: chartHeight,
    legend: { ...legend, entries },
    legendPlace: { x: left + plotWidth + rightRoom + legendGap, y: legendTop },
  };
}

const tickLengthOf = ({ parts }: ChartTexts['left']) => (parts.showTick ? usualTickLength : 0);

/** A length with the air beside it; nothing needs no air. */
const withGap = (length: number, gap: number) => (length > 0 ? length + gap : 0);

/** Labels of upright bars and of points may stand above the highest value; else half of its tick's label does. */
function roomAbove(
  { isHorizontal, settings, fontSize }: ChartPlan,
  { pointLabels, left }: ChartTexts,
): number {
  if (isHorizontal) return 0;
  const hasLabels = settings.showDataLabel || widest(pointLabels.flat()) > 0;
  if (hasLabels) return lineHeight(smallSize(fontSize)) + 4;
  return left.parts.showLabel ? lineHeight(axisSize(fontSize)) / 2 : 0;
}

/** The bottom axis with its labels and its title. */
function roomBelow(
  { model, isHorizontal, fontSize }: ChartPlan,
  { bottom }: ChartTexts,
  names: CategoryNames,
): number {
  const hasNumbers = isHorizontal || model.xAxis.type === 'linear';
  const numberHeight = bottom.parts.showLabel ? lineHeight(axisSize(fontSize)) : 0;
  const labels = hasNumbers ? numberHeight : names.height;
  return (
    tickLengthOf(bottom) + withGap(labels, bottomGap) + withGap(bottom.title.height, bottomGap)
  );
}

/** Labels of points and of lying bars may stand beside the highest value. */
function roomAtTheRight(
  { model, settings, width, fontSize, measurer }: ChartPlan,
  { pointLabels }: ChartTexts,
): number {
  const bars = settings.showDataLabel ? model.plots.filter(({ type }) => type === 'bar') : [];
  const dataLabelWidth = bars
    .flatMap(({ values }) => values)
    .reduce(
      (most, value) => Math.max(most, measurer.width(String(value), smallSize(fontSize), 0)),
      0,
    );
  return Math.min(
    mostLabelRoom * width,
    Math.max(
      withGap(widest(pointLabels.flat()), pointLabelGap),
      withGap(dataLabelWidth, dataLabelGap),
    ),
  );
}
