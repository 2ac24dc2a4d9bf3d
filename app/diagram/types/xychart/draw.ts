import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawTitle } from '../../kit/drawing/diagram-titles';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLegend } from '../../kit/drawing/legend';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawAxes, drawAxisTitles, drawGrid, drawTickLabels } from './draw-axes';
import { drawBars, drawDataLabels, drawLine, drawPlate, drawSample } from './draw-series';
import { layoutXyChart } from './layout-model';
import type { PlotKind, XyChartModel } from './model';
import { placePointLabels } from './point-labels';
import { barsOf, lineOf } from './series';
import { readSettings } from './settings';
import { axisSize, smallSize } from './texts';

export function drawXyChart(
  model: XyChartModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const settings = readSettings(config);
  const layout = layoutXyChart(model, settings, options);
  const { width, height, texts, area, legend, legendPlace } = layout;

  const plots = model.plots.map((plot, index) => ({ plot, index }));
  const ofKind = (kind: PlotKind) => plots.filter(({ plot }) => plot.type === kind);
  const barPlots = ofKind('bar');
  const count = barPlots.length;
  const bars = barPlots.map((entry, turn) => ({
    ...entry,
    bars: barsOf(entry.plot, turn, count, area),
  }));
  const lines = ofKind('line').map((entry) => ({
    ...entry,
    line: lineOf(entry.plot, texts.pointLabels[entry.index] ?? [], area),
  }));

  const pointLabels = placePointLabels(
    lines.map(({ line }) => line),
    area,
  );

  const size = axisSize(fontSize);
  const small = smallSize(fontSize);
  const dataLabels = settings.showDataLabel
    ? bars.map((entry) => drawDataLabels(entry.bars, count, area, small, measurer))
    : [];
  const body =
    drawTitle(texts.title, width / 2, padding + texts.title.height / 2) +
    drawGrid(layout) +
    layer(
      'dravik-plot',
      bars.map((entry) => drawBars(entry.plot, entry.index, entry.bars)).join('') +
        lines.map(({ plot, index, line }) => drawLine(plot, index, line, count > 0)).join(''),
    ) +
    drawAxes(layout, count > 0) +
    layer('dravik-axis-labels', drawTickLabels(layout), ` font-size="${size}" fill="var(--_m)"`) +
    layer('dravik-axis-titles', drawAxisTitles(layout, padding), ` font-size="${size}"`) +
    layer('dravik-data-labels', dataLabels.join(''), ` font-size="${small}"`) +
    layer(
      'dravik-point-labels',
      pointLabels.map(({ label, x, y }) => drawPlate(label, x, y)).join(''),
      ` font-size="${small}"`,
    ) +
    drawLegend(legend, legendPlace.x, legendPlace.y, size, (index, x, y) => {
      const plot = model.plots[index];
      return plot ? drawSample(plot, index, x, y) : '';
    });
  const svg = wrapSvgDocument('xychart', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}
