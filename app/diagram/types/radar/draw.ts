import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLegend, drawSwatch } from '../../kit/drawing/legend';
import { labelWrapWidth, shrinkToMaxWidth } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { path } from '../../kit/drawing/svg-path';
import { seriesColor } from '../../kit/drawing/theme-variables';
import type { Point } from '../../layout/route-points';
import { layoutRadar, readSettings, type RadarLayout, type RadarSettings } from './layout-model';
import type { RadarModel } from './model';

const titleGap = 8;
const leastWidth = 160;

export function drawRadar(
  model: RadarModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const settings = readSettings(config);
  const measurer = measurerOf(options);
  const title = layoutTitle(model.title, measurer, fontSize, labelWrapWidth(options));
  const { layout, frame } = shrinkToMaxWidth(
    options,
    settings.width,
    leastWidth,
    (size, isNarrow) => {
      const radar = layoutRadar(model, settings, size, isNarrow, fontSize, measurer);
      const { width: fullWidth, height: fullHeight } = radar.bounds;
      const framed = frameDrawing(title, titleGap, padding, fullWidth, fullHeight);
      return { layout: radar, frame: framed, width: framed.width };
    },
  );
  const { width, height, dx, dy } = frame;
  const place = path`translate(${dx - layout.bounds.left},${dy - layout.bounds.top})`;
  const body = `${frame.title}<g transform="${place}">${drawChart(model, layout, settings)}</g>`;
  const svg = wrapSvgDocument('radar', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

function drawChart(model: RadarModel, layout: RadarLayout, settings: RadarSettings): string {
  const { radius, directions, labels, labelSize, legend, legendPlace } = layout;
  const isRound = model.graticule === 'circle';
  const levels = Array.from({ length: Math.floor(model.ticks) }, (_, index) => {
    const size = Math.min(radius, (radius * (index + 1)) / model.ticks);
    const corners = directions.map(({ x, y }) => ({ x: x * size, y: y * size }));
    return isRound ? `<circle r="${svgNum(size)}"/>` : `<polygon points="${listOf(corners)}"/>`;
  });
  const length = radius * settings.axisScale;
  const axes = directions.map(({ x, y }) => path`M0,0L${x * length},${y * length}`);
  const curves = Array.from(layout.curves, ([index, points]) => {
    const colour = seriesColor(index);
    const shape = isRound
      ? `<path d="${roundOutline(points, settings.tension)}"`
      : `<polygon points="${listOf(points)}"`;
    const id = escapeSourceText(model.curves[index]?.name ?? '');
    return `${shape} class="dravik-curve" data-id="${id}" fill="${colour}" stroke="${colour}"/>`;
  });
  const names = labels.map(
    ({ name, label, at }) =>
      `<g class="dravik-axis-label" data-id="${escapeSourceText(name)}">${drawLabel(label, at.x, at.y, '')}</g>`,
  );
  return (
    layer('dravik-graticule', levels.join(''), ' fill="none" stroke="var(--_a)"') +
    (axes.length > 0
      ? `<path class="dravik-axes" d="${axes.join('')}" fill="none" stroke="var(--_b)"/>`
      : '') +
    layer(
      'dravik-curves',
      curves.join(''),
      ' fill-opacity="0.2" stroke-width="1.5" stroke-linejoin="round"',
    ) +
    layer('dravik-axis-labels', names.join(''), ` font-size="${labelSize}"`) +
    drawLegend(legend, legendPlace.x, legendPlace.y, labelSize, (series, x, y) =>
      drawSwatch(series, x, y, ` fill-opacity="0.4" stroke="${seriesColor(series)}"`),
    )
  );
}

const listOf = (points: readonly Point[]) => points.map(({ x, y }) => path`${x},${y}`).join(' ');

/** A closed curve through the points. At each it runs parallel to the line between the points around it. */
function roundOutline(points: readonly Point[], tension: number): string {
  const count = points.length;
  const at = (index: number) => points[(index + count) % count] ?? { x: 0, y: 0 };
  const handle = (index: number, side: number) => {
    const [before, point, after] = [at(index - 1), at(index), at(index + 1)];
    return {
      x: point.x + side * tension * (after.x - before.x),
      y: point.y + side * tension * (after.y - before.y),
    };
  };
  const pieces = points.map((_, index) => {
    const [one, other, end] = [handle(index, 1), handle(index + 1, -1), at(index + 1)];
    return path`C${one.x},${one.y} ${other.x},${other.y} ${end.x},${end.y}`;
  });
  const start = at(0);
  return `${path`M${start.x},${start.y}`}${pieces.join('')}Z`;
}
