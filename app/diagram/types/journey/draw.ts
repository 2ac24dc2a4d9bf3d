import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import { pickAutoDirection } from '../../kit/drawing/responsive-fitting';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { drawCards } from './cards';
import { drawFace } from './faces';
import {
  boxPadding,
  dotRadius,
  faceRadius,
  layoutJourney,
  legendLabelStart,
  taskSize,
  type JourneyLayout,
  type LegendItem,
  type PlacedTask,
  type SectionRun,
} from './layout-model';
import type { JourneyModel } from './model';

const titleGap = 16;
const narrowestTitle = 320;
const scaleOverhang = 6;
const scaleDistance = 12;

/** Draws the tasks over a grid of scores, or in a narrow place as a list of cards. */
export function drawJourney(model: JourneyModel, options: RenderOptions): Drawing {
  const { fontSize = 16, padding = 8, maxWidth = 0 } = options;
  const measurer = measurerOf(options);
  const room = maxWidth > 0 ? maxWidth - 2 * padding : Infinity;
  return pickAutoDirection(options, (isNarrow) => {
    const content = isNarrow
      ? drawCards(model, measurer, fontSize, room)
      : drawGrid(layoutJourney(model, measurer, fontSize, room), fontSize);
    const titleWidth = isNarrow ? content.width : Math.max(content.width, narrowestTitle);
    const title = layoutPlainLabelHardWrap(
      model.title,
      measurer,
      fontSize,
      titleWidth,
      StyleBits.bold,
    );
    const gap = content.height > 0 ? titleGap : 0;
    const frame = frameDrawing(title, gap, padding, content.width, content.height);
    const { width, height, dx, dy } = frame;
    const place = ` transform="translate(${svgNum(dx)},${svgNum(dy)})"`;
    const body = frame.title + (content.svg && `<g${place}>${content.svg}</g>`);
    const svg = wrapSvgDocument('journey', width, height, fontSize, options, model, body);
    return { svg, width, height, links: [] };
  });
}

function drawGrid(layout: JourneyLayout, fontSize: number) {
  const { width, height, tasks, runs, start, columns, scoreHeights, boxTop, boxHeight } = layout;
  if (tasks.length === 0) return { width, height, svg: '' };
  const lines = scoreHeights.map(
    (y) => `M${svgNum(start - scaleOverhang)},${svgNum(y)}H${svgNum(start + columns)}`,
  );
  const scaleSize = Math.round(fontSize * 0.75);
  const numbers = scoreHeights.map((y, index) =>
    drawTextLine(String(index + 1), start - scaleDistance, y, scaleSize),
  );
  const stems = tasks.map(
    ({ x, y }) => `M${svgNum(x)},${svgNum(boxTop + boxHeight)}V${svgNum(y - faceRadius)}`,
  );
  const path = tasks.map(({ x, y }) => `${svgNum(x)},${svgNum(y)}`).join('L');
  const size = taskSize(fontSize);
  const svg =
    `<path class="dravik-grid" d="${lines.join('')}" stroke="var(--_a)"/>` +
    layer(
      'dravik-scale',
      numbers.join(''),
      ` font-size="${scaleSize}" text-anchor="end" fill="var(--_m)"`,
    ) +
    `<path class="dravik-stems" d="${stems.join('')}" stroke="var(--_b)" stroke-dasharray="2 3"/>` +
    (tasks.length > 1
      ? `<path class="dravik-edge" d="M${path}" fill="none" stroke="var(--_l)" stroke-linejoin="round"/>`
      : '') +
    tasks.map(({ task, x, y }) => drawFace(task.score, x, y)).join('') +
    runs.map((run) => drawRun(run, layout, size)).join('') +
    layer('dravik-legend', layout.legend.map(drawLegendItem).join(''), ` font-size="${size}"`);
  return { width, height, svg };
}

function drawRun(run: SectionRun, layout: JourneyLayout, size: number): string {
  const { name, label, left, width, height, tasks } = run;
  const drawnTasks = tasks.map((task) => drawTask(task, layout, size)).join('');
  if (!name) return drawnTasks;
  const band = drawBox(left, 0, width, height, ` fill="var(--_a)"${roundedCornersStyle}`);
  const attrs = ' class="dravik-cluster-label" font-weight="var(--_hw)"';
  return (
    `<g class="dravik-cluster dravik-section" data-id="${escapeSourceText(name.trim())}">` +
    `${band}${drawLabel(label, left + width / 2, height / 2, attrs)}${drawnTasks}</g>`
  );
}

function drawTask(placed: PlacedTask, layout: JourneyLayout, size: number): string {
  const { task, label, left, x, dots } = placed;
  const { columnWidth, boxTop, boxHeight, labelHeight } = layout;
  const box = drawBox(left, boxTop, columnWidth, boxHeight, nodePaint(roundedCornersStyle));
  const attrs = ` class="dravik-label" font-size="${size}"`;
  const text = drawLabel(label, x, boxTop + boxPadding.y + labelHeight / 2, attrs);
  const dotY = svgNum(boxTop + boxHeight - boxPadding.y - dotRadius);
  const people = dots.map(
    (dot) =>
      `<circle class="dravik-actor" cx="${svgNum(dot.x)}" cy="${dotY}" r="${dotRadius}"` +
      ` fill="${seriesColor(dot.colour)}" stroke="var(--_s)"><title>${escapeSourceText(dot.name)}</title></circle>`,
  );
  return `<g class="dravik-node dravik-task" data-id="${escapeSourceText(task.name.trim())}">${box}${text}${people.join('')}</g>`;
}

function drawLegendItem({ name, label, x, y }: LegendItem, index: number): string {
  const dot = `<circle cx="${svgNum(x + dotRadius)}" cy="${svgNum(y)}" r="${dotRadius}" fill="${seriesColor(index)}"/>`;
  const text = drawLabel(label, x + legendLabelStart + label.width / 2, y, '');
  return `<g class="dravik-legend-item" data-id="${escapeSourceText(name)}">${dot}${text}</g>`;
}
