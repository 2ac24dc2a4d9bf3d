import { svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import { drawBox } from '../../kit/drawing/box-drawing';
import { baselineShift } from '../../kit/drawing/label-drawing';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { Extent } from './extent';
import type { Ground } from './ground';
import type { SequenceLabels } from './labels';
import type { FrameKind, SequenceEntry } from './model';
import type { SequenceSizes } from './sizes';

const tabPadding = 14;
export const tabHeight = 20;
/** Beside the titles of a frame. */
const titleMargin = 8;
const leastTitleRoom = 240;
const emptyFrame = new Extent(0, 120);

/** A frame around messages. */
export interface FrameBox {
  readonly kind: FrameKind;
  /** What stands at its top, then what stands in each further section; the colour of a "rect". */
  readonly texts: string[];
  readonly span: Extent;
  /** Of `texts`, once everything in the frame is placed. */
  titles: readonly LabelLayout[];
  tabWidth: number;
}

export const openFrame = ({
  frame: kind,
  text,
}: Extract<SequenceEntry, { kind: 'frame' }>): FrameBox => ({
  kind,
  texts: [text],
  span: new Extent(),
  titles: [],
  tabWidth: 0,
});

/** Finds the width of a frame from what lies in it and from its titles. */
export function closeFrame(
  frame: FrameBox,
  xs: readonly number[],
  sizes: SequenceSizes,
  labels: SequenceLabels,
): void {
  const { kind, texts, span } = frame;
  const [first, last = first] = [xs[0], xs.at(-1)];
  if (span.isEmpty) {
    if (first === undefined || last === undefined) span.widen(emptyFrame);
    else span.widen({ left: first, right: last }, sizes.framePadding);
  }
  if (kind === 'rect') return;

  const { measurer } = labels.source.texts;
  frame.tabWidth = measurer.width(kind, sizes.smallSize, StyleBits.bold) + tabPadding;
  frame.titles = texts.map((text, index) => {
    if (!text) return emptyLabel;
    const taken = 2 * titleMargin + (index === 0 ? frame.tabWidth + titleMargin : 0);
    const room = span.width - taken;
    const least = sizes.isNarrow ? Math.min(leastTitleRoom, sizes.wrapWidth) : leastTitleRoom;
    const title = labels.text(`[${text}]`, sizes.messageSize, true, Math.max(room, least));
    span.right += Math.max(0, title.width - room);
    return title;
  });
}

/** A frame on the way down. */
export interface OpenFrame {
  readonly box: FrameBox;
  readonly top: number;
  /** Where its further sections begin. */
  readonly dividers: number[];
}

/** Draws any frame but a "rect", which is only a fill. */
export function drawFrame(
  { box, top, dividers }: OpenFrame,
  bottom: number,
  smallSize: number,
  ground: Ground,
): string {
  const { kind, span, titles, tabWidth } = box;
  const { left, right, width } = span;
  const drawTitle = (index: number, x: number, middle: number) => {
    const title = titles[index] ?? emptyLabel;
    const attrs = ' class="dravik-frame-label" stroke="none"';
    return ground.drawLabel(title, x + titleMargin + title.width / 2, middle, attrs, 'var(--_m)');
  };
  const border = ` fill="none"${roundedCornersStyle}`;
  const sections = dividers.map((y, index) => {
    const height = titles[index + 1]?.height ?? 0;
    const line = `<path d="${path`M${left},${y}H${right}`}" stroke-dasharray="4 4"/>`;
    return line + drawTitle(index + 1, left, y + 2 + height / 2);
  });
  const tab = ` fill="var(--_s)"${roundedCornersStyle}`;
  const word =
    `<text class="dravik-frame-kind" x="${svgNum(left + tabWidth / 2)}"` +
    ` y="${svgNum(top + tabHeight / 2 + baselineShift * smallSize)}" text-anchor="middle"` +
    ` font-size="${smallSize}" font-weight="var(--_hw)" fill="var(--_m)" stroke="none">${kind}</text>`;
  const titleMiddle = top + Math.max(tabHeight, titles[0]?.height ?? 0) / 2;
  return (
    `<g class="dravik-frame dravik-frame-${kind}">` +
    drawBox(left, top, width, bottom - top, border) +
    sections.join('') +
    drawBox(left, top, tabWidth, tabHeight, tab) +
    word +
    `${drawTitle(0, left + tabWidth, titleMiddle)}</g>`
  );
}
