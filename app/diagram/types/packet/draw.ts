import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { drawTitle, layoutTitle } from '../../kit/drawing/diagram-titles';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import {
  labelWrapWidth,
  pickAutoDirection,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { layOutNarrow, layOutWide, type PlacedPiece } from './layout-model';
import type { PacketModel } from './model';
import { readSettings, type PacketSettings } from './settings';

const titleGap = 12;
const bitsGap = 4;

/** Draws the layout of a packet; in a narrow place in shorter rows. */
export function renderPacket(
  model: PacketModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const settings = readSettings(config);
  return pickAutoDirection(options, (narrow) => draw(model, settings, options, narrow));
}

function draw(
  model: PacketModel,
  settings: PacketSettings,
  options: RenderOptions,
  narrow: boolean,
): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const bitsSize = Math.round(fontSize * 0.625);
  const sizes = {
    field: Math.round(fontSize * 0.875),
    least: Math.round(fontSize * 0.5),
    leastWord: bitsSize,
    head: settings.showBits ? bitsSize + bitsGap : 0,
  };
  const layout = narrow
    ? layOutNarrow(model, settings, sizes, measurer, options)
    : layOutWide(model, settings, sizes, measurer);

  const titleWidth = narrow ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, measurer, fontSize, titleWidth);
  const titleBlock = title.height && title.height + (layout.height && titleGap);
  const fullWidth = Math.max(layout.width, title.width);
  const width = Math.ceil(fullWidth + 2 * padding);
  const height = Math.ceil(layout.height + titleBlock + 2 * padding);
  const left = padding + (fullWidth - layout.width) / 2;

  const pieces = layout.pieces.map((piece) => ({
    ...piece,
    x: piece.x + left,
    y: piece.y + padding,
  }));
  const fields = pieces.map((piece) => drawPiece(piece, sizes.field)).join('');
  const bits = settings.showBits
    ? pieces.map((piece) => drawBits(piece, settings.isDescending)).join('')
    : '';
  const body =
    layer('dravik-packet-fields', fields, ` font-size="${sizes.field}" text-anchor="middle"`) +
    layer('dravik-packet-bits', bits, ` font-size="${bitsSize}" fill="var(--_m)"`) +
    drawTitle(title, width / 2, height - padding - title.height / 2);
  const svg = wrapSvgDocument('packet', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

function drawPiece({ piece, x, y, width, height, label }: PlacedPiece, fieldSize: number): string {
  const box = drawBox(x, y, width, height, withRoundedCorners(nodePaint()));
  const middle = [x + width / 2, y + height / 2] as const;
  let text = '';
  if (label && 'lines' in label) {
    text = drawLabel(label, ...middle, '');
  } else if (label) {
    const size = label.size === fieldSize ? '' : ` font-size="${label.size}"`;
    text = drawTextLine(label.text, ...middle, label.size, size);
  }
  return `<g class="dravik-node" data-id="${piece.start}-${piece.end}">${box}${text}</g>`;
}

/** The numbers of the first and last bit over the corners of a field; a single one over its middle. */
function drawBits({ piece, x, y, width }: PlacedPiece, isDescending: boolean): string {
  const { start, end } = piece;
  const write = (bit: number, at: number, anchor: string) =>
    `<text x="${svgNum(at)}" y="${svgNum(y - bitsGap)}"${anchor}>${bit}</text>`;
  if (start === end) return write(start, x + width / 2, ' text-anchor="middle"');
  const [first, last] = isDescending ? [end, start] : [start, end];
  return write(first, x, '') + write(last, x + width, ' text-anchor="end"');
}
