import { configSection, dataText, type DataMap, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { seriesCount, seriesInkAttr } from '../../engine/palette';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer, type DrawingFrame } from '../../kit/drawing/drawing-frame';
import { drawLegend, drawSwatch } from '../../kit/drawing/legend';
import { labelWrapWidth, shrinkToMaxWidth } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { aboveZero, numberWithin } from '../../kit/keeping/type-settings';
import {
  layoutPie,
  pointAt,
  type PieLayout,
  type PieSettings,
  type PieSlice,
} from './layout-model';
import type { PieModel } from './model';

const largestDiameter = 240;
const smallestDiameter = 140;
const titleGap = 16;
const fading = 0.5;

export function drawPie(model: PieModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const settings = readSettings(configSection(config, 'pie'));
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const title = layoutTitle(model.title, measurer, fontSize, labelWrapWidth(options));
  const { layout, frame } = shrinkToMaxWidth(
    options,
    largestDiameter,
    smallestDiameter,
    (diameter, shrunk) => {
      const used = shrunk ? withLegendBelow(settings) : settings;
      const pie = layoutPie(model, used, diameter, measurer, fontSize, title.width);
      const framed = frameDrawing(title, titleGap, padding, pie.width, pie.height);
      return { layout: pie, frame: framed, width: framed.width };
    },
  );
  const { width, height } = frame;
  const body = frame.title + drawBody(layout, frame, settings.donutHole * layout.radius);
  const svg = wrapSvgDocument('pie', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

const readSettings = (section: DataMap): PieSettings => ({
  textPosition: numberWithin(section.get('textPosition'), 0.75, 0, 1),
  donutHole: numberWithin(section.get('donutHole'), 0, aboveZero, 0.9),
  legendPosition: dataText(section.get('legendPosition') ?? 'right'),
});

const withLegendBelow = (settings: PieSettings): PieSettings =>
  settings.legendPosition === 'left' || settings.legendPosition === 'right'
    ? { ...settings, legendPosition: 'bottom' }
    : settings;

function drawBody(layout: PieLayout, { dx, dy }: DrawingFrame, hole: number): string {
  const { slices, radius, centre, labelSize, legend, legendPlace } = layout;
  const place = ` transform="translate(${svgNum(dx + centre.x)},${svgNum(dy + centre.y)})"`;
  const emptyPie = `<circle class="dravik-slice" r="${svgNum(radius)}" fill="none" stroke="var(--_b)"/>`;
  const shapes = slices.map((slice) => drawSlice(slice, radius, hole)).join('') || emptyPie;
  const texts = `${place} font-size="${labelSize}" text-anchor="middle"`;
  const percentages = (isOutside: boolean) =>
    slices
      .filter((slice) => slice.isOutside === isOutside)
      .map((slice) => drawPercentage(slice, labelSize))
      .join('');
  return (
    layer(
      'dravik-slices',
      shapes,
      `${place} stroke="var(--_bg)" stroke-width="1" stroke-linejoin="round"`,
    ) +
    layer('dravik-slice-labels', percentages(false), `${texts} fill="var(--_bg)"`) +
    layer('dravik-slice-labels', percentages(true), texts) +
    drawLegend(legend, dx + legendPlace.x, dy + legendPlace.y, labelSize, (index, x, y) =>
      drawSwatch(index, x, y, fadedStyle(index)),
    )
  );
}

/** The colours repeat: each time they are paler, or nobody could tell whose slice it is. */
const fadedStyle = (index: number) =>
  isFaded(index)
    ? ` style="fill-opacity:${svgNum(fading ** Math.floor(index / seriesCount))}"`
    : '';

const isFaded = (index: number) => index >= seriesCount;

const drawSlice = (slice: PieSlice, radius: number, hole: number) =>
  `<path class="dravik-slice" data-id="${escapeSourceText(slice.name)}" d="${slicePath(slice, radius, hole)}"` +
  ` fill="${seriesColor(slice.index)}"${fadedStyle(slice.index)}/>`;

function slicePath({ start, end }: PieSlice, radius: number, hole: number): string {
  if (end - start >= 2 * Math.PI - 1e-9) {
    return fullCircle(radius, 1) + (hole > 0 ? fullCircle(hole, 0) : '');
  }
  const large = end - start > Math.PI ? 1 : 0;
  const arc = (size: number, sweep: number, angle: number) =>
    `A${svgNum(size)},${svgNum(size)} 0 ${large} ${sweep} ${point(angle, size)}`;
  if (hole === 0) return `M0,0L${point(start, radius)}${arc(radius, 1, end)}Z`;
  return `M${point(start, radius)}${arc(radius, 1, end)}L${point(end, hole)}${arc(hole, 0, start)}Z`;
}

/** Two half circles from the top: one arc can't end where it began. */
function fullCircle(radius: number, sweep: number): string {
  const arc = (angle: number) =>
    `A${svgNum(radius)},${svgNum(radius)} 0 0 ${sweep} ${point(angle, radius)}`;
  return `M${point(0, radius)}${arc(Math.PI)}${arc(0)}Z`;
}

function point(angle: number, radius: number): string {
  const { x, y } = pointAt(angle, radius);
  return `${svgNum(x)},${svgNum(y)}`;
}

function drawPercentage({ index, percentage, label, isOutside }: PieSlice, size: number): string {
  const inkInside = isFaded(index) ? ' fill="var(--_fg)"' : seriesInkAttr(index);
  return drawTextLine(percentage, label.x, label.y, size, isOutside ? '' : inkInside);
}
