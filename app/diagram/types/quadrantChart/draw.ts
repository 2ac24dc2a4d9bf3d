import type { DiagramConfig } from '../../engine/config';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLegend } from '../../kit/drawing/legend';
import { cssClassSuffix, roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { layoutQuadrantChart } from './layout-model';
import type { QuadrantModel } from './model';
import type { PlacedPoint } from './points';
import type { PlacedQuadrant, PlacedText } from './quadrants';
import { readSettings } from './settings';

export function drawQuadrantChart(
  model: QuadrantModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16 } = options;
  const settings = readSettings(config, options);
  const layout = layoutQuadrantChart(model, settings, options);
  const { width, height, title, quadrants, points, pointLabels, legendPlace } = layout;
  const { titleSize, quadrantSize, xAxisSize, yAxisSize, pointSize } = settings;
  const sizeAttr = (size: number, around: number) =>
    size === around ? '' : ` font-size="${svgNum(size)}"`;

  const yTexts = layout.yTexts.map((text) => drawTurned(text, sizeAttr(yAxisSize, xAxisSize)));
  const body =
    drawText(
      title,
      ` class="dravik-title"${sizeAttr(titleSize, fontSize)} font-weight="var(--_tw)"`,
    ) +
    layer(
      'dravik-quadrants',
      quadrants
        .map((quadrant) => drawQuadrant(quadrant, sizeAttr(quadrantSize, fontSize)))
        .join(''),
      ' fill="var(--_s)" stroke="var(--_b)"',
    ) +
    layer(
      'dravik-axis-labels',
      layout.xTexts.map((text) => drawText(text)).join('') + yTexts.join(''),
      ` font-size="${svgNum(xAxisSize)}" fill="var(--_m)"`,
    ) +
    // The first point lies on top.
    layer(
      'dravik-points',
      points.toReversed().map(drawPoint).join(''),
      ` fill="${seriesColor(0)}"`,
    ) +
    layer(
      'dravik-point-labels',
      pointLabels.map((text) => drawText(text, ' class="dravik-label"')).join(''),
      ` font-size="${svgNum(pointSize)}"`,
    ) +
    drawLegend(layout.legend, legendPlace.x, legendPlace.y, pointSize, (number, x, y) =>
      drawTextLine(String(number), x, y, pointSize),
    );
  const svg = wrapSvgDocument('quadrantChart', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

const drawText = ({ label, x, y }: PlacedText, attrs = '') => drawLabel(label, x, y, attrs);

const drawTurned = ({ label, x, y }: PlacedText, attrs: string) =>
  label.height > 0
    ? `<g transform="translate(${svgNum(x)},${svgNum(y)}) rotate(-90)"${attrs}>${drawLabel(label, 0, 0, '')}</g>`
    : '';

function drawQuadrant({ number, box, text }: PlacedQuadrant, attrs: string): string {
  const { x, y, w, h } = box;
  const label = drawText(text, ` class="dravik-label"${attrs} fill="var(--_fg)" stroke="none"`);
  return (
    `<g class="dravik-quadrant" data-id="${number}">` +
    `${drawBox(x - w / 2, y - h / 2, w, h, roundedCornersStyle)}${label}</g>`
  );
}

function drawPoint({ point, x, y, radius, hasStroke, style }: PlacedPoint): string {
  const { text, className } = point;
  const stroke = hasStroke ? ` stroke="${seriesColor(0)}"` : '';
  return (
    `<circle class="dravik-point${cssClassSuffix(className)}" data-id="${escapeSourceText(text.text)}"` +
    ` cx="${svgNum(x)}" cy="${svgNum(y)}" r="${svgNum(radius)}"${stroke}${style}/>`
  );
}
