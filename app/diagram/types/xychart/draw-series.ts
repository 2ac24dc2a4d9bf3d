import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { TextMeasurer } from '../../engine/text-style';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawSwatch } from '../../kit/drawing/legend';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { path } from '../../kit/drawing/svg-path';
import { seriesColor } from '../../kit/drawing/theme-variables';
import type { Plot } from './model';
import { slotLength, type Bar, type Line, type PlotArea } from './series';

const lineWidth = 2;
/** A line that runs over bars lies on one of the ground's colour. */
const casingWidth = 5;
const markRadius = 3;
const sampleLength = 12;

const dataLabelGap = { above: 2, beside: 6 };
const plateMargin = 2;

/** `index` counts all plots of the chart: each has its colour. */
export function drawBars(plot: Plot, index: number, bars: readonly Bar[]): string {
  const boxes = bars.map(({ x, y, width, height }) => drawBox(x, y, width, height, '')).join('');
  return boxes && `<g${seriesAttrs(plot, index, 'dravik-bars')}>${boxes}</g>`;
}

export function drawLine(
  plot: Plot,
  index: number,
  { pieces, marks }: Line,
  isOverBars: boolean,
): string {
  const d = pieces
    .map((points) => `M${points.map(({ x, y }) => path`${x},${y}`).join('L')}`)
    .join('');
  const stroke = (colour: string, width: number) =>
    d && `<path d="${d}" fill="none"${strokeAttrs(colour, width)} stroke-linejoin="round"/>`;
  const rim = isOverBars ? ' stroke="var(--_bg)"' : '';
  const circles = marks
    .map(({ x, y }) => `<circle cx="${svgNum(x)}" cy="${svgNum(y)}" r="${markRadius}"${rim}/>`)
    .join('');
  const content =
    (isOverBars ? stroke('var(--_bg)', casingWidth) : '') +
    stroke(seriesColor(index), lineWidth) +
    circles;
  return content && `<g${seriesAttrs(plot, index, 'dravik-line')}>${content}</g>`;
}

const seriesAttrs = ({ title }: Plot, index: number, kind: string) =>
  ` class="dravik-series ${kind}"${title && ` data-id="${escapeSourceText(title)}"`}` +
  ` fill="${seriesColor(index)}"`;

const strokeAttrs = (colour: string, width: number) =>
  ` stroke="${colour}" stroke-width="${width}" stroke-linecap="round"`;

/** What stands for a plot in the legend. */
export const drawSample = ({ type }: Plot, index: number, x: number, y: number): string =>
  type === 'bar'
    ? drawSwatch(index, x, y)
    : `<path d="${path`M${x},${y}h${sampleLength}`}"${strokeAttrs(seriesColor(index), lineWidth)}/>`;

/** The values of a plot's bars, where there is room; `count` plots share each place. */
export function drawDataLabels(
  bars: readonly Bar[],
  count: number,
  area: PlotArea,
  size: number,
  measurer: TextMeasurer,
): string {
  const drawn = bars.map(({ x, y, width, height, value, isNegative }) => {
    const label = layoutLabel(String(value), false, measurer, size, unwrappedWidth);
    if (area.isHorizontal) {
      if (height < size) return '';
      const distance = dataLabelGap.beside + label.width / 2;
      const middle = isNegative ? x - distance : x + width + distance;
      return drawPlate(label, middle, y + height / 2);
    }
    if (label.width + 2 > slotLength(area) / count) return '';
    const distance = dataLabelGap.above + label.height / 2;
    return drawPlate(label, x + width / 2, isNegative ? y + height + distance : y - distance);
  });
  return drawn.join('');
}

/** A text on a plate, since the grid and lines lead under it. */
export function drawPlate(label: LabelLayout, x: number, y: number): string {
  const width = label.width + 2 * plateMargin;
  const height = label.height - 2 * plateMargin;
  const plate = drawBox(x - width / 2, y - height / 2, width, height, ' rx="3" fill="var(--_bg)"');
  return plate + drawLabel(label, x, y, '');
}
