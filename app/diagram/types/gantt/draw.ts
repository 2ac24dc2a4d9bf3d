import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { DiagramLink, Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawTitle, layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { labelWrapWidth } from '../../kit/drawing/responsive-fitting';
import { compileStyles } from '../../kit/drawing/style-compiler';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { drawTask } from './draw-tasks';
import {
  layoutGantt,
  markerGap,
  type GanttLayout,
  type PlacedSection,
  type Plot,
} from './layout-model';
import type { GanttModel } from './model';
import type { PlacedMarker } from './placement';

const sectionLabelLeft = 8;
/** Dates keep a bit away from the axis. */
const dateShift = 2;

export function drawGantt(
  model: GanttModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, now: givenNow = NaN } = options;
  const now = Number.isFinite(givenNow) ? givenNow : Date.now();
  const layout = layoutGantt(model, config, options, now);
  const links: DiagramLink[] = [];
  const { width, height, body } = layout
    ? { ...layout, body: drawChart(layout, model, options, links) }
    : drawTitleAlone(model, options);
  const svg = wrapSvgDocument('gantt', width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

function drawTitleAlone(model: GanttModel, options: RenderOptions) {
  const { fontSize = 16, padding = 8 } = options;
  const title = layoutTitle(model.title, measurerOf(options), fontSize, labelWrapWidth(options));
  const frame = frameDrawing(title, 0, padding, 1, title.height > 0 ? 0 : 1);
  return { ...frame, body: frame.title };
}

function drawChart(
  layout: GanttLayout,
  model: GanttModel,
  options: RenderOptions,
  links: DiagramLink[],
): string {
  const { settings, title, width, plot, sections, shades, markers } = layout;
  const { padding = 8, icons } = options;
  const named = sections.length > 1 || sections[0]?.name ? sections : [];
  const rowGrounds = sections.flatMap((section) =>
    Array.from({ length: section.rowCount }, () => (named.length > 0 ? groundOf(section) : 'none')),
  );
  const shadeHeight = plot.bottom - plot.top;
  const taskFont = ` font-size="${svgNum(settings.fontSize)}"`;
  const tasks = layout.tasks.map((task) => {
    const row = layout.rows.get(task) ?? 0;
    const y = plot.top + (row + 0.5) * settings.rowHeight;
    return drawTask(task, y, settings.barHeight, rowGrounds[row] ?? 'none', model, options, links);
  });
  return (
    drawTitle(title, width / 2, padding + title.height / 2) +
    layer('dravik-sections', named.map((section) => drawSection(section, width)).join('')) +
    layer(
      'dravik-excluded',
      shades
        .map(([left, right]) => drawBox(left, plot.top, right - left, shadeHeight, ''))
        .join(''),
      ' fill="var(--_a)"',
    ) +
    drawGrid(layout) +
    layer(
      'dravik-verts',
      markers.map((marker) => drawMarker(marker, plot)).join(''),
      ' fill="none" stroke="var(--_l)" stroke-width="1.5" stroke-dasharray="4 3"',
    ) +
    drawToday(layout, model.todayMarker) +
    layer('dravik-tasks', tasks.join(''), taskFont) +
    layer(
      'dravik-section-labels',
      named.map((section) => drawSectionLabel(section, padding, icons)).join(''),
      ` font-size="${svgNum(settings.sectionFontSize)}"`,
    ) +
    drawDates(layout) +
    layer(
      'dravik-vert-labels',
      markers.map((marker) => drawMarkerLabel(marker, layout)).join(''),
      taskFont,
    )
  );
}

const groundOf = ({ style }: PlacedSection) => (style % 2 === 0 ? 'var(--_s)' : 'none');

const drawSection = (section: PlacedSection, width: number) =>
  drawBox(
    0,
    section.top,
    width,
    section.height,
    ` class="dravik-section dravik-section-${section.style}" fill="${groundOf(section)}"`,
  );

function drawSectionLabel(
  { name, label, top, height }: PlacedSection,
  padding: number,
  icons: IconHook | undefined,
): string {
  const attrs = ` class="dravik-section-label" data-id="${escapeSourceText(name)}"`;
  const labelTop = top + (height - label.height) / 2;
  return drawLeftLabel(label, padding + sectionLabelLeft, labelTop, attrs, icons);
}

function drawGrid({ plot, settings, gridLines }: GanttLayout): string {
  const { left, right, gridTop, bottom } = plot;
  const lines = gridLines.map((x) => upright(x, plot)).join('');
  const axis = (y: number) => `M${svgNum(left)},${svgNum(y)}H${svgNum(right)}`;
  const axes = axis(bottom) + (settings.topAxis ? axis(gridTop) : '');
  return layer(
    'dravik-grid',
    (lines && `<path d="${lines}" stroke="var(--_b)" stroke-dasharray="1 3"/>`) +
      `<path d="${axes}" stroke="var(--_b)"/>`,
    ' fill="none"',
  );
}

const upright = (x: number, { gridTop, bottom }: Plot) =>
  `M${svgNum(x)},${svgNum(gridTop)}V${svgNum(bottom)}`;

const drawMarker = ({ scheduled, x }: PlacedMarker, plot: Plot) =>
  `<path class="dravik-vert" data-id="${escapeSourceText(scheduled.task.id)}" d="${upright(x, plot)}"/>`;

/** The line of the day; the author's own style replaces the mark at its top. */
function drawToday({ today, plot }: GanttLayout, todayMarker: string): string {
  const written = todayMarker.trim();
  if (today === undefined || written === 'off') return '';
  const { line } = compileStyles(written.split(','));
  const mark = `<path d="M${svgNum(today - 4)},${svgNum(plot.gridTop - 5)}h8l-4,6Z" fill="var(--_c)"/>`;
  return layer(
    'dravik-today',
    `<path d="${upright(today, plot)}" fill="none" stroke="var(--_c)" stroke-width="2"${line}/>` +
      (written ? '' : mark),
  );
}

function drawDates({ dates, plot, settings }: GanttLayout): string {
  const { axisFontSize, axisHeight, topAxis } = settings;
  const distance = axisHeight / 2 + dateShift;
  const row = (y: number) =>
    dates
      .map(({ text, x }) => drawTextLine(text, x, y, axisFontSize, ' text-anchor="middle"'))
      .join('');
  const attrs = ` font-size="${axisFontSize}" fill="var(--_m)"`;
  const below = row(plot.bottom + distance);
  return layer('dravik-axis', below + (topAxis ? row(plot.gridTop - distance) : ''), attrs);
}

function drawMarkerLabel(
  { scheduled, label, labelX, labelRow }: PlacedMarker,
  { plot, settings }: GanttLayout,
): string {
  const { axisHeight, markerHeight } = settings;
  const y = plot.bottom + axisHeight + markerGap + (labelRow + 0.5) * markerHeight;
  const attrs = ` class="dravik-vert-label" data-id="${escapeSourceText(scheduled.task.id)}"`;
  return drawLabel(label, labelX, y, attrs);
}
