import { labelInkAttr } from '../../engine/colours';
import { svgNum } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { nodePaint } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { withoutFontSize } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { foldedNote } from '../../kit/shapes/folded-note';
import { authorClasses, nodeElement } from '../../kit/shapes/node-element';
import { drawShape } from '../../kit/shapes/shape-catalogue';
import { radiusRect, strokes } from '../../kit/shapes/shape-geometry';
import { drawActorFigure } from './actors';
import { cellInset, figureGap, figureHeight, type UseCaseBox } from './sizes';

const noteFold = 9;

const nodeClasses = {
  actor: 'dravik-actor',
  ellipse: 'dravik-usecase',
  rect: 'dravik-usecase',
  note: 'dravik-note',
  json: 'dravik-json',
};

/** A node in its place; boundaries are drawn as groups. */
export function drawNode(drawing: UseCaseBox, icons: IconHook | undefined): string {
  const { node, box } = drawing;
  const { id, kind, cssClasses } = node;
  if (kind === 'boundary') return '';
  const classes = nodeClasses[kind] + authorClasses(cssClasses.join(' '));
  const content =
    kind === 'actor'
      ? drawActor(drawing, icons)
      : kind === 'json'
        ? drawTable(drawing, icons)
        : drawLabelledShape(drawing, icons);
  return nodeElement(classes, id, box.x, box.y, content);
}

const sizeAttr = (size: number) => ` font-size="${svgNum(size)}"`;

function drawActor(
  { node, style, label, stereotype, h }: UseCaseBox,
  icons: IconHook | undefined,
): string {
  const figure = node.actor ? drawActorFigure(node.actor, style, icons) : '';
  const shift = svgNum((figureHeight - h) / 2);
  const stereotypeY = figureHeight + figureGap + (stereotype.height - h) / 2;
  const stereotypeAttrs = ` class="dravik-stereotype"${sizeAttr(stereotype.size)} fill="var(--_m)"`;
  return (
    `<g class="dravik-actor-figure" transform="translate(0,${shift})">${figure}</g>` +
    drawLabel(stereotype, 0, stereotypeY, stereotypeAttrs, icons) +
    drawLabel(label, 0, (h - label.height) / 2, ` class="dravik-label"${style.text}`, icons)
  );
}

/** Use cases and notes: the stereotype stands above the label. */
function drawLabelledShape(
  { node, style, label, stereotype, w, h }: UseCaseBox,
  icons: IconHook | undefined,
): string {
  const { kind, business } = node;
  const line = ` stroke="var(--_b)"${style.line}`;
  const body =
    kind === 'note'
      ? foldedNote(w, h, noteFold, ` fill="var(--_a)" stroke="var(--_b)"${style.shape}`, line)
      : drawShape(kind, w, h, nodePaint(style.shape), line);
  const mark = business ? strokes(businessMark(w, h), ` class="dravik-business"${line}`) : '';
  const faintInk = labelInkAttr(style, 'var(--_m)');
  const stereotypeAttrs = ` class="dravik-stereotype"${sizeAttr(stereotype.size)}${faintInk}${withoutFontSize(style.text)}`;
  const size = kind === 'note' ? sizeAttr(label.size) : '';
  const labelAttrs = ` class="dravik-label"${size}${labelInkAttr(style)}${style.text}`;
  return (
    body +
    mark +
    drawLabel(stereotype, 0, -label.height / 2, stereotypeAttrs, icons) +
    drawLabel(label, 0, stereotype.height / 2, labelAttrs, icons)
  );
}

/** A slanted stroke across the right end of an ellipse. */
function businessMark(w: number, h: number): string {
  const [from, to] = [w / 2 - 15, w / 2 - 5];
  const reach = (x: number) => (h / 2) * Math.sqrt(1 - (x / (w / 2)) ** 2);
  return path`M${from},${reach(from)}L${to},${-reach(to)}`;
}

function drawTable(
  { style, label, rows, keyW, headH, w, h }: UseCaseBox,
  icons: IconHook | undefined,
): string {
  const [left, top] = [-w / 2, -h / 2];
  const column = keyW > 0 ? path`M${left + keyW},${top + headH}V${-top}` : '';
  const lines = ` class="dravik-json-lines" stroke="var(--_b)"${style.line}`;
  const ink = labelInkAttr(style) + style.text;
  const keyAttrs = ` class="dravik-json-key"${labelInkAttr(style, 'var(--_m)')}${style.text}`;
  const valueAttrs = ` class="dravik-json-value"${ink}`;
  let y = top + headH;
  let cells = '';
  for (const { key, value, h: rowH } of rows) {
    const middle = y + rowH / 2;
    cells +=
      drawLeftLabel(key, left + cellInset, middle - key.height / 2, keyAttrs, icons) +
      drawLeftLabel(value, left + keyW + cellInset, middle - value.height / 2, valueAttrs, icons);
    y += rowH;
  }
  const labelAttrs = ` class="dravik-label" font-weight="var(--_hw)"${ink}`;
  return (
    radiusRect(w, h, nodePaint(style.shape)) +
    strokes(path`M${left},${top + headH}H${-left}` + column, lines) +
    drawLabel(label, 0, top + headH / 2, labelAttrs, icons) +
    layer('dravik-json-rows', cells, sizeAttr(rows[0]?.key.size ?? 0))
  );
}
