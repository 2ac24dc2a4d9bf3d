import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { labelLine, lineMidY } from '../../kit/drawing/label-lines';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { labelWrapWidth } from '../../kit/drawing/responsive-fitting';
import { allowedLink, wrapLink } from '../../kit/drawing/safe-links';
import { cssClassSuffix, roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { path } from '../../kit/drawing/svg-path';
import { drawTextLine } from '../../kit/drawing/text-line';
import { criticalColor } from '../../kit/drawing/theme-variables';
import { aboveZero, numberUpTo, textOr } from '../../kit/keeping/type-settings';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import { nodeElement } from '../../kit/shapes/node-element';
import {
  boardSizes,
  cardPadding,
  columnPadding,
  countMargin,
  iconGap,
  layoutBoard,
  type BoardSizes,
  type CardLayout,
  type ColumnLayout,
} from './layout-model';
import type { KanbanItem, KanbanModel } from './model';

const titleGap = 16;
const defaultColumnWidth = 200;
const leastColumnWidth = 80;
const mostColumnWidth = 2000;

/** The bars at the left of cards. */
const priorityStrokes: ReadonlyMap<string, string> = new Map([
  ['very high', ` stroke="${criticalColor}"`],
  ['high', ` stroke="${criticalColor}" stroke-opacity="0.5"`],
  ['low', ' stroke="var(--_m)" stroke-opacity="0.5"'],
  ['very low', ' stroke="var(--_m)"'],
]);

export function drawKanban(
  model: KanbanModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8, maxWidth = 0 } = options;
  const measurer = measurerOf(options);
  const section = configSection(config, 'kanban');
  const settledWidth = Math.max(
    leastColumnWidth,
    numberUpTo(section.get('sectionWidth'), defaultColumnWidth, aboveZero, mostColumnWidth),
  );
  const ticketBaseUrl = textOr(section.get('ticketBaseUrl'), '');
  const sizes = boardSizes(fontSize);
  const room = labelWrapWidth(options);
  const board = layoutBoard(
    model.sections,
    settledWidth,
    maxWidth > 0 ? room : Infinity,
    measurer,
    sizes,
  );
  const title = layoutTitle(model.title, measurer, fontSize, room);
  const frame = frameDrawing(title, titleGap, padding, board.width, board.height);

  const links: DiagramLink[] = [];
  const drawTicket = ({ item, ticket }: CardLayout, y: number) => {
    const draw = (fill: string) =>
      drawLeftLabel(ticket, cardPadding, y, ` class="dravik-ticket" fill="${fill}"`, options.icons);
    const url = ticketUrl(item, ticketBaseUrl);
    return url && allowedLink(url, options) !== undefined
      ? wrapLink(draw('var(--_c)'), url, item.id, links, options, ' target="_blank"')
      : draw('var(--_m)');
  };
  const columns = board.columns
    .map((column) => drawColumn(column, board.columnWidth, sizes, options, drawTicket))
    .join('');
  const place = `translate(${svgNum(frame.dx)},${svgNum(frame.dy)})`;
  const body = `${frame.title}<g transform="${place}">${columns}</g>`;
  const { width, height } = frame;
  const svg = wrapSvgDocument('kanban', width, height, fontSize, options, {}, body);
  return { svg, width, height, links };
}

const ticketUrl = ({ ticket }: KanbanItem, baseUrl: string): string | undefined =>
  ticket && baseUrl ? sanitizeSourceUrl(baseUrl.replace('#TICKET#', () => ticket)) : undefined;

function drawColumn(
  column: ColumnLayout,
  width: number,
  sizes: BoardSizes,
  options: RenderOptions,
  drawTicket: (card: CardLayout, y: number) => string,
): string {
  const { section, label, countWidth, cards, x, y, height } = column;
  const middle = columnPadding + sizes.headerLine / 2;
  const right = width - countMargin;
  const count = ` class="dravik-count" font-size="${sizes.card}" text-anchor="end" fill="var(--_m)"`;
  const name = ' class="dravik-cluster-label" font-weight="var(--_hw)"';
  const icon =
    section.icon && column.hasIcon
      ? drawIcon(section.icon, right - countWidth - iconGap, middle, sizes, options)
      : '';
  const cardWidth = width - 2 * columnPadding;
  return (
    `<g class="dravik-cluster dravik-column${cssClassSuffix(section.cssClasses ?? '')}"` +
    ` data-id="${escapeSourceText(section.id)}" transform="translate(${svgNum(x)},${svgNum(y)})">` +
    drawBox(0, 0, width, height, ` fill="var(--_s)"${roundedCornersStyle}`) +
    drawLeftLabel(label, countMargin, columnPadding, name, options.icons) +
    drawTextLine(String(cards.length), right, middle, sizes.card, count) +
    icon +
    layer(
      'dravik-cards',
      cards.map((card) => drawCard(card, cardWidth, sizes, options, drawTicket)).join(''),
      ` font-size="${sizes.card}"`,
    ) +
    '</g>'
  );
}

function drawCard(
  card: CardLayout,
  width: number,
  sizes: BoardSizes,
  options: RenderOptions,
  drawTicket: (card: CardLayout, y: number) => string,
): string {
  const { item, label, assigned, detailHeight, height, y } = card;
  const priority = item.priority?.trim().toLowerCase() ?? '';
  const stroke = priorityStrokes.get(priority);
  const right = width - cardPadding;
  const bottom = height - cardPadding;
  const content =
    drawBox(0, 0, width, height, ` fill="var(--_bg)" stroke="var(--_b)"${roundedCornersStyle}`) +
    (stroke
      ? `<path d="${path`M2.5,5V${height - 5}`}" class="dravik-priority" stroke-width="3" stroke-linecap="round"${stroke}/>`
      : '') +
    drawLeftLabel(label, cardPadding, cardPadding, ' class="dravik-label"', options.icons) +
    (item.icon && card.hasIcon
      ? drawIcon(item.icon, right, cardPadding + sizes.cardLine / 2, sizes, options)
      : '') +
    drawTicket(card, bottom - detailHeight) +
    drawRightLabel(assigned, right, bottom - assigned.height, options);
  const classes =
    'dravik-card' +
    (stroke ? ` dravik-priority-${priority.replace(' ', '-')}` : '') +
    cssClassSuffix(item.cssClasses ?? '');
  return nodeElement(classes, item.id, columnPadding, y, content);
}

const drawIcon = (
  icon: string,
  right: number,
  middle: number,
  { icon: side }: BoardSizes,
  { icons }: RenderOptions,
) => iconSvg(icon, right - side, middle - side / 2, side, icons);

const drawRightLabel = (label: LabelLayout, right: number, top: number, options: RenderOptions) =>
  label.widths
    .map((width, line) =>
      drawLabel(
        labelLine(label, line),
        right - width / 2,
        top + lineMidY(label, line),
        ' class="dravik-assigned" fill="var(--_m)"',
        options.icons,
      ),
    )
    .join('');
