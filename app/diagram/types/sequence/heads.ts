import { escapeSourceText } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { nodePaint } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { circle, radiusRect, shapePath, strokes } from '../../kit/shapes/shape-geometry';
import type { SequenceActor } from './model';
import type { SequenceSizes } from './sizes';

/** Without the name below it. */
export const figureHeight = 34;
const leastFigureWidth = 40;
const figureLabelGap = 4;
/** By how much the rear sheet of a collection is moved. */
const sheetStep = 5;
const capWidth = 6;

const paint = nodePaint();
const line = ' stroke="var(--_b)"';
const lines = (d: string) => strokes(d, line);

/** Actors that stand as a figure above their name, each drawn from the middle of its top on. */
const figures: ReadonlyMap<string, (x: number, y: number) => string> = new Map([
  [
    'actor',
    (x, y) =>
      circle(6, paint, x, y + 7) +
      lines(
        path`M${x},${y + 13}V${y + 24}M${x - 10},${y + 17}H${x + 10}` +
          path`M${x - 8},${y + 34}L${x},${y + 24}L${x + 8},${y + 34}`,
      ),
  ],
  [
    'boundary',
    (x, y) =>
      lines(path`M${x - 19},${y + 6}V${y + 28}M${x - 19},${y + 17}H${x - 8}`) +
      circle(11, paint, x + 3, y + 17),
  ],
  [
    'control',
    (x, y) =>
      circle(11, paint, x, y + 21) +
      lines(path`M${x + 5},${y + 5}L${x - 1},${y + 10}L${x + 5},${y + 15}`),
  ],
  ['entity', (x, y) => circle(11, paint, x, y + 15) + lines(path`M${x - 11},${y + 30}H${x + 11}`)],
  [
    'database',
    (x, y) =>
      shapePath(
        path`M${x - 14},${y + 7}V${y + 27}A14,5 0 0 0 ${x + 14},${y + 27}V${y + 7}` +
          path`A14,5 0 0 0 ${x - 14},${y + 7}Z`,
        paint,
      ) + lines(path`M${x - 14},${y + 7}A14,5 0 0 0 ${x + 14},${y + 7}`),
  ],
]);

const boxKinds: ReadonlySet<string> = new Set(['participant', 'collections', 'queue']);

/** What an actor is drawn as. */
export const headKind = (type: string): string =>
  figures.has(type) || boxKinds.has(type) ? type : 'participant';

export const isFigure = (kind: string): boolean => figures.has(kind);

export interface HeadSize {
  readonly w: number;
  readonly h: number;
}

export function headSize(kind: string, label: LabelLayout, sizes: SequenceSizes): HeadSize {
  if (isFigure(kind)) {
    const labelHeight = label.height && label.height + figureLabelGap;
    return { w: Math.max(leastFigureWidth, label.width + 8), h: figureHeight + labelHeight };
  }
  const w = Math.max(sizes.leastHeadWidth, label.width + 2 * sizes.headPadding);
  const h = Math.max(sizes.leastHeadHeight, label.height + 20);
  if (kind === 'collections') return { w: w + sheetStep, h: h + sheetStep };
  return { w: kind === 'queue' ? w + 2 * capWidth : w, h };
}

/** The head of an actor. `ink` is what reads on the coloured box around it: a figure and its name stand right on that. */
export function drawHead(
  { id, properties }: SequenceActor,
  head: HeadSize & { readonly kind: string; readonly label: LabelLayout },
  x: number,
  top: number,
  isFooter: boolean,
  ink: string | undefined,
  icons: IconHook | undefined,
): string {
  const { kind, label, w, h } = head;
  const left = x - w / 2;
  const labelAt = (cx: number, cy: number, attrs = '') =>
    drawLabel(label, cx, cy, ` class="dravik-label"${attrs}`, icons);

  let content: string;
  const figure = figures.get(kind);
  if (figure) {
    const labelTop = top + figureHeight + figureLabelGap;
    content = figure(x, top) + labelAt(x, labelTop + label.height / 2, ink && ` fill="${ink}"`);
  } else if (kind === 'collections') {
    const [sheetW, sheetH] = [w - sheetStep, h - sheetStep];
    content =
      radiusRect(sheetW, sheetH, paint, left + sheetStep, top) +
      radiusRect(sheetW, sheetH, paint, left, top + sheetStep) +
      labelAt(left + sheetW / 2, top + sheetStep + sheetH / 2);
  } else if (kind === 'queue') {
    content = queue(left, top, w, h) + labelAt(x - capWidth / 2, top + h / 2);
  } else {
    content = radiusRect(w, h, paint, left, top) + labelAt(x, top + h / 2);
  }
  const classes =
    `dravik-actor dravik-actor-${kind}${isFooter ? ' dravik-actor-footer' : ''}` +
    cssClassSuffix(properties.get('class') ?? '');
  const lineInk = figure && ink ? ` style="--_b:${ink};--_l:${ink}"` : '';
  return `<g class="dravik-node ${classes}" data-id="${escapeSourceText(id)}"${lineInk}>${content}</g>`;
}

function queue(left: number, top: number, w: number, h: number): string {
  const [start, end, bottom] = [left + capWidth, left + w - capWidth, top + h];
  const body =
    path`M${start},${top}H${end}A${capWidth},${h / 2} 0 0 1 ${end},${bottom}` +
    path`H${start}A${capWidth},${h / 2} 0 0 1 ${start},${top}Z`;
  return (
    shapePath(body, paint) + lines(path`M${end},${top}A${capWidth},${h / 2} 0 0 0 ${end},${bottom}`)
  );
}
