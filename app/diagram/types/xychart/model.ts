import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface XyChartModel extends DocumentTexts {
  readonly type: 'xychart';
  /** Of the header; without one the settings decide. */
  orientation?: 'vertical' | 'horizontal';
  xAxis: BandAxis | LinearAxis;
  yAxis: LinearAxis;
  /** A statement, or the first plot, gave the x axis its categories or its range. */
  hasSetXAxis: boolean;
  readonly plots: Plot[];
}

interface BandAxis {
  readonly type: 'band';
  readonly title: string;
  readonly categories: readonly string[];
}

export interface LinearAxis {
  readonly type: 'linear';
  readonly title: string;
  /** Infinite as long as nobody set them; the larger one may come first. */
  readonly min: number;
  readonly max: number;
}

export type PlotKind = 'line' | 'bar';

export interface Plot {
  readonly type: PlotKind;
  readonly title: string;
  readonly values: readonly number[];
  /** How many places on the x axis it has; those without a value are the last ones. */
  readonly places: number;
  /** Beside the points of a line, '' where there is none. */
  readonly pointLabels: readonly string[];
}

export interface PlotItem {
  readonly value: number;
  readonly label: string;
}

export const newXyChartModel = (): XyChartModel => ({
  type: 'xychart',
  xAxis: { type: 'band', title: '', categories: [] },
  yAxis: { type: 'linear', title: '', min: Infinity, max: -Infinity },
  hasSetXAxis: false,
  plots: [],
});

export function setXAxisBand(model: XyChartModel, texts: readonly string[]): void {
  const categories = texts.map((text) => text.trim());
  model.xAxis = { type: 'band', title: model.xAxis.title, categories };
  model.hasSetXAxis = true;
}

export function setXAxisRange(model: XyChartModel, min: number, max: number): void {
  model.xAxis = { type: 'linear', title: model.xAxis.title, min, max };
  model.hasSetXAxis = true;
}

export function setYAxisRange(model: XyChartModel, min: number, max: number): void {
  model.yAxis = { ...model.yAxis, min, max };
}

/** Without an x axis the first plot counts its values on one, for all later ones, too. */
export function addPlot(
  model: XyChartModel,
  type: PlotKind,
  title: string,
  items: readonly PlotItem[],
): void {
  if (!model.hasSetXAxis) setXAxisRange(model, 1, items.length);
  const { xAxis } = model;
  const places = xAxis.type === 'band' ? xAxis.categories.length : items.length;
  const labels = type === 'line' ? items.map(({ label }) => label.trim()) : [];
  model.plots.push({
    type,
    title: title.trim(),
    values: items.slice(0, places).map(({ value }) => value),
    places,
    pointLabels: labels.some(Boolean) ? labels : [],
  });
}
