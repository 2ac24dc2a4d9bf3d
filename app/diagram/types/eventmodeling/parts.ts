import { layer } from '../../kit/drawing/drawing-frame';
import { drawBox } from '../../kit/drawing/box-drawing';
import { decodeEntities } from '../../engine/entities';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { wrapPlainText } from '../../kit/drawing/plain-wrapping';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { edgeElement, edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { arrowHead } from '../../layout/markers';
import type { MarkedPath } from '../../layout/records';
import type { EmBox, EmKind, EmRelation, EventModelDiagram } from './model';
import { boldLabel, boxPadX, boxPadY, type EmSizes } from './sizes';

/** The colours of the kinds; what users see has none. */
const colours: Partial<Readonly<Record<EmKind, number>>> = {
  command: 0,
  event: 1,
  readmodel: 2,
  processor: 6,
};

export const sizeAttr = (size: number): string => ` font-size="${svgNum(size)}"`;

/** A box in the colour of its kind, around what is drawn in it. */
export function drawEmBox(
  { id, kind, isReset }: EmBox,
  left: number,
  top: number,
  width: number,
  height: number,
  content: string,
): string {
  const colour = colours[kind];
  const paint = withRoundedCorners(' fill="var(--_bg)" stroke="var(--_b)"');
  const series = colour === undefined ? '' : seriesColor(colour);
  const wash =
    series &&
    drawBox(
      left,
      top,
      width,
      height,
      withRoundedCorners(` fill="${series}" fill-opacity="0.22" stroke="${series}"`),
    );
  const classes = `dravik-node dravik-card dravik-em-${kind}${isReset ? ' dravik-em-reset' : ''}`;
  return (
    `<g class="${classes}" data-id="${escapeSourceText(id)}">` +
    `${drawBox(left, top, width, height, paint)}${wash}${content}</g>`
  );
}

export const drawData = (data: LabelLayout, left: number, top: number): string =>
  drawLeftLabel(data, left, top, ` class="dravik-em-data"${sizeAttr(data.size)}`);

export const relationLayer = (relations: string): string =>
  layer('dravik-edges', relations, edgesLayerAttrs);

export function drawRelation({ source, target }: EmRelation, line: MarkedPath): string {
  const { d, ex, ey, edx, edy } = line;
  const markers = arrowHead('arrow_point', ex, ey, edx, edy, 'var(--_l)');
  return edgeElement({ id: `${source.id}-${target.id}`, d, markers });
}

/** A note or a specification, below the frames. */
interface EmCard {
  readonly kind: 'note' | 'specification';
  readonly frame: string;
  readonly heading: LabelLayout;
  readonly text: LabelLayout;
  readonly w: number;
  readonly h: number;
}

/** All notes, then all specifications. Their lines are no longer than `maxWidth`. */
export function layoutCards(
  { boxes, notes, specifications }: EventModelDiagram,
  sizes: EmSizes,
  size: number,
  maxWidth: number,
): readonly EmCard[] {
  const names = new Map(boxes.map(({ id, name }) => [id, name]));
  const card = (kind: EmCard['kind'], word: string, frame: string, written: string): EmCard => {
    const name = names.get(frame);
    const title = `${word} · ${frame}${name === undefined ? '' : ` ${name}`}`;
    const heading = boldLabel(title, sizes, size, maxWidth);
    const text = wrapPlainText(decodeEntities(written), sizes.measurer, size, maxWidth);
    const w = Math.max(heading.width, text.width) + 2 * boxPadX;
    return { kind, frame, heading, text, w, h: heading.height + text.height + 2 * boxPadY };
  };
  return [
    ...notes.map(({ frame, text }) => card('note', 'Note', frame, text)),
    ...specifications.map(({ frame, given, when, outcome }) => {
      const steps = [
        `Given  ${given.join(', ')}`,
        ...(when.length > 0 ? [`When  ${when.join(', ')}`] : []),
        `Then  ${outcome.join(', ')}`,
      ];
      return card('specification', 'Given / When / Then', frame, steps.join('\n'));
    }),
  ];
}

export function drawCard(
  { kind, frame, heading, text, w, h }: EmCard,
  left: number,
  top: number,
): string {
  const paint = withRoundedCorners(' fill="var(--_bg)" stroke="var(--_b)"');
  const size = sizeAttr(heading.size);
  const x = left + boxPadX;
  const y = top + boxPadY;
  return (
    `<g class="dravik-card dravik-em-${kind}" data-id="${escapeSourceText(frame)}">` +
    drawBox(left, top, w, h, paint) +
    drawLeftLabel(heading, x, y, `${size} font-weight="var(--_hw)"`) +
    `${drawLeftLabel(text, x, y + heading.height, size)}</g>`
  );
}
