import { escapeSourceText, escapeXml, svgNum } from '../../engine/svg-text';
import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing } from '../../kit/drawing/drawing-frame';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import type { MarkedPath } from '../../layout/records';
import type { EmBox, EmRelation, EventModelDiagram } from './model';
import {
  drawCard,
  drawData,
  drawEmBox,
  drawRelation,
  layoutCards,
  relationLayer,
  sizeAttr,
} from './parts';
import { polyline } from './routes';
import { boldLabel, boxPadX, boxPadY, dataGap, layoutData, type EmSizes } from './sizes';
import type { EmDrawing } from './wide';

const leastContent = 160;
const leastCard = 120;
const gutterWidth = 24;
const trackStep = 8;
/** Between a card and the caption of the next, where short arrows stand. */
const frameGap = 28;
const captionGap = 12;
/** Beside the caption, for a short arrow. */
const captionRoom = 20;
const titleGap = 12;
const cardGap = 8;
/** How far above and below its middle lines leave and reach a card. */
const portShift = 5;

interface StackedBox {
  readonly box: EmBox;
  readonly caption: LabelLayout;
  readonly name: LabelLayout;
  readonly data: LabelLayout;
  readonly top: number;
  readonly w: number;
  readonly h: number;
}

/** A relation by the places of its boxes in the story. */
interface Link {
  readonly relation: EmRelation;
  readonly from: number;
  readonly to: number;
}

/** The story from top to bottom, a card for each frame. */
export function drawNarrow(model: EventModelDiagram, sizes: EmSizes, maxWidth: number): EmDrawing {
  const { measurer, base, padding, nameSize } = sizes;
  const content = Math.max(leastContent, maxWidth - 2 * padding);
  const places = new Map(model.boxes.map((box, place) => [box, place]));
  const links = model.relations
    .map((relation): Link => ({
      relation,
      from: places.get(relation.source) ?? 0,
      to: places.get(relation.target) ?? 0,
    }))
    .filter(({ from, to }) => from !== to);
  const isShort = ({ from, to }: Link) => Math.abs(from - to) === 1;
  const belowArrow = new Set(links.filter(isShort).map(({ from, to }) => Math.max(from, to)));
  const tracks = assignTracks(links.filter((link) => !isShort(link)));
  const lastTrack = Math.max(-1, ...tracks.values());
  const gutter = lastTrack < 0 ? 0 : gutterWidth + trackStep * lastTrack;
  const cardWidth = Math.max(leastCard, content - gutter);
  const inner = cardWidth - 2 * boxPadX;

  let y = 0;
  const boxes = model.boxes.map((box, place): StackedBox => {
    const captionWidth = belowArrow.has(place) ? inner - captionRoom : inner;
    const caption = rewrapByChars(
      boldLabel(box.lane.label, sizes, nameSize, captionWidth),
      measurer,
      captionWidth,
    );
    const idWidth = 3 * boxPadX;
    const name = boldLabel(box.name, sizes, nameSize, inner - idWidth);
    const data = layoutData(box.data, sizes, inner);
    const w = Math.max(
      cardWidth,
      caption.width + 2 * boxPadX,
      name.width + idWidth + 2 * boxPadX,
      data.width + 2 * boxPadX,
    );
    const h = 2 * boxPadY + name.height + (data.height && data.height + dataGap);
    const top = y + caption.height + captionGap;
    y = top + h + frameGap;
    return { box, caption, name, data, top, w, h };
  });
  const cards = layoutCards(model, sizes, nameSize, inner).map((card) => {
    const top = y;
    y += card.h + cardGap;
    return { ...card, w: Math.max(card.w, cardWidth), top };
  });
  const bottom = Math.max(0, y - (cards.length > 0 ? cardGap : frameGap));
  const title = layoutTitle(model.title, measurer, base, content);
  const widest = boxes.reduce((most, { w }) => Math.max(most, w), cardWidth) + gutter;
  const width = cards.reduce((most, { w }) => Math.max(most, w), widest);
  const frame = frameDrawing(title, titleGap, padding, width, bottom);

  const { dx, dy } = frame;
  const relations = links.map((link) => {
    const source = boxes[link.from];
    const target = boxes[link.to];
    if (!source || !target) return '';
    const track = tracks.get(link.relation.target) ?? 0;
    const gutterX = dx + widest - gutter + boxPadX + trackStep * track;
    const line = isShort(link)
      ? shortLine(source, target, dx, dy)
      : longLine(source, target, dx, dy, gutterX);
    return drawRelation(link.relation, line);
  });
  const body =
    frame.title +
    relationLayer(relations.join('')) +
    boxes.map((box) => drawStackedBox(box, dx, dy, sizes)).join('') +
    cards.map((card) => drawCard(card, dx, dy + card.top)).join('');
  return { frame, body };
}

/** Lines to one box share a track beside the cards; those whose stretches don't meet share it, too. */
function assignTracks(links: readonly Link[]): ReadonlyMap<EmBox, number> {
  const spans = new Map<EmBox, { first: number; last: number }>();
  for (const { relation, from, to } of links) {
    const span = spans.get(relation.target) ?? { first: Infinity, last: 0 };
    spans.set(relation.target, {
      first: Math.min(span.first, from, to),
      last: Math.max(span.last, from, to),
    });
  }
  const ends: number[] = [];
  const tracks = new Map<EmBox, number>();
  for (const [box, { first, last }] of [...spans].sort(
    (one, other) => one[1].first - other[1].first,
  )) {
    const free = ends.findIndex((end) => end < first);
    const track = free < 0 ? ends.length : free;
    ends[track] = last;
    tracks.set(box, track);
  }
  return tracks;
}

/** Between neighbours: an arrow beside the caption of the lower one. */
function shortLine(source: StackedBox, target: StackedBox, dx: number, dy: number): MarkedPath {
  const isDown = target.top > source.top;
  const lower = isDown ? target : source;
  const x =
    dx + Math.max(Math.min(source.w, target.w) / 2, boxPadX + lower.caption.width + boxPadX + 4);
  return polyline([
    { x, y: dy + source.top + (isDown ? source.h : 0) },
    { x, y: dy + target.top + (isDown ? 0 : target.h) },
  ]);
}

function longLine(
  source: StackedBox,
  target: StackedBox,
  dx: number,
  dy: number,
  gutterX: number,
): MarkedPath {
  const startY = dy + source.top + source.h / 2 - portShift;
  const endY = dy + target.top + target.h / 2 + portShift;
  return polyline([
    { x: dx + source.w, y: startY },
    { x: gutterX, y: startY },
    { x: gutterX, y: endY },
    { x: dx + target.w, y: endY },
  ]);
}

function drawStackedBox(
  { box, caption, name, data, top, w, h }: StackedBox,
  dx: number,
  dy: number,
  { nameSize, dataSize, icons }: EmSizes,
): string {
  const [left, cardTop] = [dx + boxPadX, dy + top];
  const heading = `${sizeAttr(nameSize)} font-weight="var(--_hw)"`;
  const captionTop = cardTop - captionGap - caption.height;
  const captionAttrs = ` class="dravik-cluster-label"${heading} fill="var(--_m)"`;
  const idPlace = `x="${svgNum(dx + w - boxPadX)}" y="${svgNum(cardTop + boxPadY + nameSize)}"`;
  const content =
    drawLeftLabel(name, left, cardTop + boxPadY, ` class="dravik-label"${heading}`, icons) +
    `<text class="dravik-em-frame" ${idPlace} text-anchor="end"${sizeAttr(dataSize)} fill="var(--_l)">` +
    `${escapeXml(box.id)}</text>` +
    drawData(data, left, cardTop + boxPadY + name.height + dataGap);
  return (
    `<g class="dravik-cluster dravik-em-lane" data-id="${escapeSourceText(box.lane.label)}">` +
    drawLeftLabel(caption, left, captionTop, captionAttrs, icons) +
    `${drawEmBox(box, dx, cardTop, w, h, content)}</g>`
  );
}
