import type { TextMeasurer } from '../../engine/text-style';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import { layoutLegend, type Legend } from '../../kit/drawing/legend';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import type { XyChartModel } from './model';
import type { AxisSettings, XyChartSettings } from './settings';

export const legendGap = 24;
/** How much of a narrow chart's width a legend beside it may take. */
const mostLegend = 0.2;

/** What a chart is laid out from. */
export interface ChartPlan {
  readonly model: XyChartModel;
  readonly settings: XyChartSettings;
  /** The x axis stands at the left, and bars lie. */
  readonly isHorizontal: boolean;
  readonly width: number;
  readonly height: number;
  readonly padding: number;
  readonly fontSize: number;
  readonly measurer: TextMeasurer;
}

/** The texts of a chart, measured. */
export interface ChartTexts {
  readonly title: LabelLayout;
  readonly legend: Legend;
  /** It takes too much of a narrow chart to stand beside it. */
  readonly isLegendBelow: boolean;
  /** The width that it takes beside the chart, with the air between them. */
  readonly legendRoom: number;
  readonly left: AxisTexts;
  readonly bottom: AxisTexts;
  /** What stands at the points, plot by plot. */
  readonly pointLabels: readonly (readonly LabelLayout[])[];
}

interface AxisTexts {
  readonly title: LabelLayout;
  readonly parts: AxisSettings;
}

/** The size of the texts at axes and in the legend, and that of the smaller ones at bars and points. */
export const axisSize = (fontSize: number): number => Math.round(0.875 * fontSize);
export const smallSize = (fontSize: number): number => Math.round(0.75 * fontSize);

export function layoutTexts(plan: ChartPlan): ChartTexts {
  const { model, settings, isHorizontal, width, height, padding, fontSize, measurer } = plan;
  const { xAxis, yAxis, plots } = model;
  const makeLabel = (text: string, maxWidth: number) =>
    layoutLabel(text, false, measurer, axisSize(fontSize), maxWidth);
  const axisTexts = (title: string, parts: AxisSettings, length: number): AxisTexts => ({
    title: parts.showTitle ? makeLabel(title, 0.8 * length) : emptyLabel,
    parts,
  });
  const x = axisTexts(xAxis.title, settings.xAxis, isHorizontal ? height : width);
  const y = axisTexts(yAxis.title, settings.yAxis, isHorizontal ? width : height);

  const named = plots.flatMap(({ title }, series) => (title ? [{ name: title, series }] : []));
  const makeLegend = (room: number) =>
    layoutLegend(
      settings.showLegend
        ? named.map((entry) => ({ ...entry, label: makeLabel(entry.name, room) }))
        : [],
    );
  const legendBeside = makeLegend(0.3 * width);
  const wholeLegend = legendBeside.height > 0 ? legendBeside.width + legendGap : 0;
  const isLegendBelow = width < settings.width && wholeLegend > mostLegend * width;
  const legendRoom = isLegendBelow ? 0 : wholeLegend;

  const title = settings.showTitle ? model.title : '';
  return {
    title: layoutTitle(title, measurer, fontSize, width - 2 * padding),
    legend: isLegendBelow ? makeLegend(width - 2 * padding - legendGap) : legendBeside,
    isLegendBelow,
    legendRoom,
    left: isHorizontal ? x : y,
    bottom: isHorizontal ? y : x,
    pointLabels: plots.map(({ pointLabels }) =>
      pointLabels.map((text) =>
        layoutLabel(text, false, measurer, smallSize(fontSize), unwrappedWidth),
      ),
    ),
  };
}

/** How high a line of text is at the axes, and at bars and points. */
export const lineHeight = (size: number): number => Math.round(1.5 * size);

export const widest = (labels: readonly LabelLayout[]): number =>
  labels.reduce((most, { width }) => Math.max(most, width), 0);

export const tallest = (labels: readonly LabelLayout[]): number =>
  labels.reduce((most, { height }) => Math.max(most, height), 0);
