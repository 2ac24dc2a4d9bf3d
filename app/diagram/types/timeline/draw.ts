import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { seriesInkAttr } from '../../engine/palette';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { frameDrawing } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import { pickAutoDirection } from '../../kit/drawing/responsive-fitting';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { booleanOr } from '../../kit/keeping/type-settings';
import { arrowHead, arrowInset } from '../../layout/markers';
import { layoutHorizontally } from './horizontal';
import { eventSize } from './labels';
import type { LabelledBox, PlacedGroup, PlacedPeriod, TimelineLayout } from './layout-model';
import type { TimelineModel } from './model';
import { layoutVertically } from './vertical';

const titleGap = 16;
const narrowestTitle = 320;

/** Draws from left to right; in a narrow place, or where the author wants it, down. */
export function drawTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8, maxWidth = 0 } = options;
  const measurer = measurerOf(options);
  const isMulticoloured = !booleanOr(
    configSection(config, 'timeline').get('disableMulticolor'),
    false,
  );
  const build = (isUpright: boolean): Drawing => {
    const available = maxWidth > 0 ? maxWidth - 2 * padding : Infinity;
    const layout = isUpright
      ? layoutVertically(model, measurer, fontSize, available)
      : layoutHorizontally(model, measurer, fontSize);
    const titleWidth = Math.max(layout.width, narrowestTitle);
    const title = layoutPlainLabelHardWrap(
      model.title,
      measurer,
      fontSize,
      titleWidth,
      StyleBits.bold,
    );
    const frame = frameDrawing(title, titleGap, padding, layout.width, layout.height);
    const { width, height, dx, dy } = frame;
    const place = `transform="translate(${svgNum(dx)},${svgNum(dy)})"`;
    const body = `${frame.title}<g ${place}>${drawContent(layout, isMulticoloured, fontSize)}</g>`;
    const svg = wrapSvgDocument('timeline', width, height, fontSize, options, model, body);
    return { svg, width, height, links: [] };
  };
  return model.direction === 'TD' ? build(true) : pickAutoDirection(options, build);
}

function drawContent({ groups, axis }: TimelineLayout, isMulticoloured: boolean, fontSize: number) {
  const hasSections = groups.some(({ section }) => section);
  let sectionCount = 0;
  let periodCount = 0;
  /** Sections have a colour each, else periods; what lies before the first section has none. */
  const drawGroup = (group: PlacedGroup): string => {
    const index = group.section ? sectionCount++ : undefined;
    const periods = group.periods.map((period) => {
      const own = isMulticoloured ? periodCount++ : 0;
      return drawPeriod(period, hasSections ? index : own, fontSize);
    });
    if (!group.section) return periods.join('');
    const name = escapeSourceText((group.name ?? '').trim());
    const header = drawSolidBox(group.section, index, ' font-weight="var(--_hw)"', 'cluster-label');
    return `<g class="dravik-cluster dravik-section" data-id="${name}">${header}${periods.join('')}</g>`;
  };
  return drawAxis(axis) + groups.map(drawGroup).join('');
}

function drawAxis(axis: TimelineLayout['axis']): string {
  if (!axis) return '';
  const [from, to] = axis;
  const [dx, dy] = from.y === to.y ? [1, 0] : [0, 1];
  const inset = arrowInset('arrow_point');
  const end = `${svgNum(to.x - dx * inset)},${svgNum(to.y - dy * inset)}`;
  const line = `<path class="dravik-axis" d="M${svgNum(from.x)},${svgNum(from.y)}L${end}" fill="none" stroke="var(--_l)"/>`;
  return line + arrowHead('arrow_point', to.x, to.y, dx, dy, 'var(--_l)');
}

const colourOf = (index: number | undefined) =>
  index === undefined ? 'var(--_m)' : seriesColor(index);

/** A box in full colour, with a text that reads on it. */
function drawSolidBox(
  box: LabelledBox,
  index: number | undefined,
  attrs = '',
  name = 'label',
): string {
  const ink = (index !== undefined && seriesInkAttr(index)) || ' fill="var(--_bg)"';
  const paint = ` fill="${colourOf(index)}"${roundedCornersStyle}`;
  return drawLabelledBox(box, paint, ` class="dravik-${name}"${attrs}${ink}`);
}

const drawLabelledBox = (box: LabelledBox, paint: string, attrs: string) => {
  const { label, left, top, width, height } = box;
  return (
    drawBox(left, top, width, height, paint) +
    drawLabel(label, left + width / 2, top + height / 2, attrs)
  );
};

function drawPeriod(placed: PlacedPeriod, index: number | undefined, fontSize: number): string {
  const { period, box, events, links, dot } = placed;
  const colour = colourOf(index);
  const wash = ` fill="${colour}" fill-opacity="0.16"${roundedCornersStyle}`;
  const eventAttrs = ` class="dravik-label" font-size="${eventSize(fontSize)}"`;
  const drawnEvents = events.map(
    (event) =>
      `<g class="dravik-node dravik-event">${drawLabelledBox(event, wash, eventAttrs)}</g>`,
  );
  return (
    `<g class="dravik-node dravik-period" data-id="${escapeSourceText(period.text.trim())}">` +
    drawSolidBox(box, index) +
    `<path class="dravik-edge" d="${links}" fill="none" stroke="var(--_b)"/>` +
    `<circle class="dravik-dot" cx="${svgNum(dot.x)}" cy="${svgNum(dot.y)}" r="4" fill="${colour}"` +
    ` stroke="var(--_bg)" stroke-width="2"/>${drawnEvents.join('')}</g>`
  );
}
