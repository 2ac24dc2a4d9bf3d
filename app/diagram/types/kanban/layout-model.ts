import { iconMarkup } from '../../engine/render-hooks';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import type { KanbanItem, KanbanSection } from './model';

const columnGap = 12;
export const columnPadding = 8;
export const cardPadding = 10;
const cardGap = 8;
/** Between a card's label and what stands below it. */
const detailGap = 4;
export const iconGap = 6;
/** Between a column's number of cards and its border. */
export const countMargin = 12;

export interface CardLayout {
  readonly item: KanbanItem;
  readonly label: LabelLayout;
  readonly hasIcon: boolean;
  readonly ticket: LabelLayout;
  readonly assigned: LabelLayout;
  /** Of ticket and assignee, which stand beside each other where there is room. */
  readonly detailHeight: number;
  readonly height: number;
  /** From the top of its column. */
  readonly y: number;
}

export interface ColumnLayout {
  readonly section: KanbanSection;
  readonly label: LabelLayout;
  readonly hasIcon: boolean;
  readonly countWidth: number;
  readonly cards: readonly CardLayout[];
  readonly x: number;
  readonly y: number;
  readonly height: number;
}

interface BoardLayout {
  readonly columns: readonly ColumnLayout[];
  readonly columnWidth: number;
  readonly width: number;
  readonly height: number;
}

/** The sizes that follow from the text's. */
export interface BoardSizes {
  readonly header: number;
  readonly headerLine: number;
  readonly card: number;
  readonly cardLine: number;
  readonly icon: number;
}

export function boardSizes(fontSize: number): BoardSizes {
  const card = Math.round(0.875 * fontSize);
  return {
    header: fontSize,
    headerLine: Math.round(1.5 * fontSize),
    card,
    cardLine: Math.round(1.5 * card),
    icon: 1.25 * card,
  };
}

/** Stands the columns beside each other, in several rows where `room` is too narrow for all. */
export function layoutBoard(
  sections: readonly KanbanSection[],
  settledWidth: number,
  room: number,
  measurer: TextMeasurer,
  sizes: BoardSizes,
): BoardLayout {
  const least = Math.ceil(roomForFormulas(sections, measurer, sizes));
  const { perRow, columnWidth } = fitColumns(sections.length, settledWidth, least, room);
  const cardWidth = columnWidth - 2 * columnPadding;
  const heads = sections.map((section) => layoutHead(section, cardWidth, measurer, sizes));
  const headerHeight =
    heads.reduce((tallest, { label }) => Math.max(tallest, label.height), sizes.headerLine) +
    2 * columnPadding;

  const columns = heads.map((head) => {
    let y = headerHeight;
    const cards = head.section.items.map((item) => {
      const card = { ...layoutCard(item, cardWidth - 2 * cardPadding, measurer, sizes), y };
      y += card.height + cardGap;
      return card;
    });
    return { ...head, cards, full: Math.max(y, headerHeight + cardGap) };
  });

  const placed: ColumnLayout[] = [];
  let top = 0;
  for (let first = 0; first < columns.length; first += perRow) {
    const row = columns.slice(first, first + perRow);
    const height = row.reduce((tallest, { full }) => Math.max(tallest, full), 0);
    for (const [slot, column] of row.entries()) {
      placed.push({ ...column, x: slot * (columnWidth + columnGap), y: top, height });
    }
    top += height + columnGap;
  }
  const inRow = Math.min(perRow, columns.length);
  return {
    columns: placed,
    columnWidth,
    width: Math.max(0, inRow * (columnWidth + columnGap) - columnGap),
    height: Math.max(0, top - columnGap),
  };
}

/** How many columns stand in a row, and how wide they are: those of several rows fill them. */
function fitColumns(count: number, settledWidth: number, least: number, room: number) {
  const width = Math.max(settledWidth, least);
  if (count * (width + columnGap) - columnGap <= room) {
    return { perRow: Math.max(1, count), columnWidth: width };
  }
  const most = Math.max(1, Math.floor((room + columnGap) / (width + columnGap)));
  // Four columns where three would fit stand in two rows of two.
  const perRow = Math.ceil(count / Math.ceil(count / most));
  const filling = Math.floor((room + columnGap) / perRow) - columnGap;
  return {
    perRow,
    columnWidth: Math.max(Math.min(width, room), Math.min(filling, 2 * width), least),
  };
}

/** Formulas can't be broken: the width that a column needs for the widest of them. */
function roomForFormulas(
  sections: readonly KanbanSection[],
  measurer: TextMeasurer,
  sizes: BoardSizes,
): number {
  const beside = (item: KanbanItem) => (hasIcon(item) ? sizes.icon + iconGap : 0);
  const needed = (text: string | undefined, size: number, around: number) => {
    if (!text?.includes('$$')) return 0;
    const runs = layoutLabel(text, true, measurer, size, Infinity).lines.flat();
    const widest = runs.reduce((width, run) => Math.max(width, run.math ? run.width : 0), 0);
    return widest && widest + around;
  };
  const cardRoom = 2 * (columnPadding + cardPadding);
  return sections
    .flatMap((section) => [
      needed(section.label, sizes.header, headRoom(section, measurer, sizes) + 2 * columnPadding),
      ...section.items.flatMap((item) => [
        needed(item.label, sizes.card, cardRoom + beside(item)),
        needed(item.ticket, sizes.card, cardRoom),
        needed(item.assigned, sizes.card, cardRoom),
      ]),
    ])
    .reduce((width, need) => Math.max(width, need), 0);
}

const hasIcon = ({ icon }: KanbanItem): boolean => Boolean(icon && iconMarkup(icon));

const countWidthOf = ({ items }: KanbanSection, measurer: TextMeasurer, { card }: BoardSizes) =>
  measurer.width(String(items.length), card, 0);

/** What stands beside the name of a column, with the air around it. */
const headRoom = (section: KanbanSection, measurer: TextMeasurer, sizes: BoardSizes): number =>
  columnPadding +
  countWidthOf(section, measurer, sizes) +
  countMargin +
  (hasIcon(section) ? sizes.icon + iconGap : 0);

function layoutHead(
  section: KanbanSection,
  cardWidth: number,
  measurer: TextMeasurer,
  sizes: BoardSizes,
) {
  const width = cardWidth - headRoom(section, measurer, sizes);
  return {
    section,
    label: wrapLabel(section.label, true, measurer, sizes.header, width, StyleBits.bold),
    hasIcon: hasIcon(section),
    countWidth: countWidthOf(section, measurer, sizes),
  };
}

function layoutCard(item: KanbanItem, width: number, measurer: TextMeasurer, sizes: BoardSizes) {
  const iconRoom = hasIcon(item) ? sizes.icon + iconGap : 0;
  const label = wrapLabel(item.label, true, measurer, sizes.card, width - iconRoom);
  const ticket = wrapLabel(item.ticket, false, measurer, sizes.card, width);
  const assigned = wrapLabel(item.assigned, false, measurer, sizes.card, width);
  const isStacked = ticket.width + assigned.width + cardGap > width;
  const detailHeight = isStacked
    ? ticket.height + assigned.height
    : Math.max(ticket.height, assigned.height);
  const height =
    2 * cardPadding +
    Math.max(label.height, sizes.cardLine) +
    (detailHeight && detailHeight + detailGap);
  return { item, label, hasIcon: iconRoom > 0, ticket, assigned, detailHeight, height };
}

const wrapLabel = (
  text: string | undefined,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  width: number,
  style: StyleBits = 0,
): LabelLayout =>
  text
    ? rewrapByChars(layoutLabel(text, markdown, measurer, size, width, style), measurer, width)
    : emptyLabel;
