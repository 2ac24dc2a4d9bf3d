import { decodeEntities } from '../../engine/entities';
import type { TextMeasurer } from '../../engine/text-style';
import type { RenderOptions } from '../../engine/type-module';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { wrapPlainText } from '../../kit/drawing/plain-wrapping';
import { fitTextWidth, type FittedText } from '../../kit/drawing/text-fitting';
import { cutIntoRows, joinPieces, mostRows, type PacketModel, type PacketPiece } from './model';
import type { PacketSettings } from './settings';

/** A piece of a field in its place; the top left corner of the grid is (0, 0). */
export interface PlacedPiece {
  readonly piece: PacketPiece;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** In one line, shrunk or cut where it must be, or in several; nothing where not even a letter fits. */
  readonly label: FittedText | LabelLayout | undefined;
}

interface PacketLayout {
  readonly pieces: readonly PlacedPiece[];
  readonly width: number;
  readonly height: number;
}

const leastBitWidth = 18;
const shortestRow = 8;
const defaultWidth = 320;
const labelRoom = 6;
const lineRoom = 10;

interface PacketSizes {
  readonly field: number;
  /** Of the smallest label. */
  readonly least: number;
  /** Of the smallest word that is shrunk rather than broken. */
  readonly leastWord: number;
  /** The room for bit numbers above a row. */
  readonly head: number;
}

/** The rows as the source wants them, with each label in one line. */
export function layOutWide(
  { rows, bitsPerRow }: PacketModel,
  settings: PacketSettings,
  sizes: PacketSizes,
  measurer: TextMeasurer,
): PacketLayout {
  const fitted = new Map<string, FittedText | undefined>();
  const fit = ({ label }: PacketPiece, width: number) => {
    const key = `${width} ${label}`;
    if (!fitted.has(key)) {
      const text = decodeEntities(label).trim();
      fitted.set(key, fitTextWidth(text, width, sizes.field, sizes.least, measurer));
    }
    const found = fitted.get(key);
    return found && found.size <= settings.rowHeight ? found : undefined;
  };
  return placeRows(rows, bitsPerRow, settings, sizes, fit, () => settings.rowHeight);
}

/** Shorter rows, with labels in several lines. */
export function layOutNarrow(
  model: PacketModel,
  settings: PacketSettings,
  sizes: PacketSizes,
  measurer: TextMeasurer,
  { maxWidth = 0, padding = 8 }: RenderOptions,
): PacketLayout {
  const room = (maxWidth > 0 ? maxWidth : defaultWidth) - 2 * padding;
  const fitting = Math.max(1, Math.floor(room / Math.min(settings.bitWidth, leastBitWidth)));
  const fields = joinPieces(model);
  const shorter = Math.min(
    model.bitsPerRow,
    Math.max(shortestRow, 2 ** Math.floor(Math.log2(fitting))),
  );
  const lastBit = fields.at(-1)?.end ?? 0;
  const bitsPerRow = lastBit < shorter * mostRows ? shorter : model.bitsPerRow;
  const bitWidth = Math.min(settings.bitWidth, Math.max(leastBitWidth, room / bitsPerRow));
  const wrap = ({ label }: PacketPiece, width: number): FittedText | LabelLayout => {
    const text = decodeEntities(label).trim();
    // A word reads better a bit smaller than broken.
    const word = /\s/.test(text)
      ? undefined
      : fitTextWidth(text, width, sizes.field, sizes.leastWord, measurer);
    return word?.text === text
      ? word
      : wrapPlainText(text, measurer, sizes.field, Math.max(1, width));
  };
  const heightOf = (labels: readonly (FittedText | LabelLayout)[]) =>
    labels.reduce(
      (most, label) => Math.max(most, 'height' in label ? label.height + lineRoom : 0),
      settings.rowHeight,
    );
  const rows = bitsPerRow === model.bitsPerRow ? model.rows : cutIntoRows(fields, bitsPerRow);
  return placeRows(rows, bitsPerRow, { ...settings, bitWidth }, sizes, wrap, heightOf);
}

function placeRows<Label extends FittedText | LabelLayout | undefined>(
  rows: PacketModel['rows'],
  bitsPerRow: number,
  { bitWidth, paddingX, paddingY, isDescending }: PacketSettings,
  { head }: PacketSizes,
  labelOf: (piece: PacketPiece, width: number) => Label,
  heightOf: (labels: readonly Label[]) => number,
): PacketLayout {
  const gap = Math.min(paddingX, bitWidth - 1);
  const pieces: PlacedPiece[] = [];
  let bottom = -paddingY;
  for (const row of rows) {
    const widthOf = ({ start, end }: PacketPiece) => (end - start + 1) * bitWidth - gap;
    const labels = row.map((piece) => labelOf(piece, widthOf(piece) - labelRoom));
    const height = heightOf(labels);
    const y = bottom + paddingY + head;
    for (const [index, piece] of row.entries()) {
      const first = piece.start % bitsPerRow;
      const column = isDescending ? bitsPerRow - 1 - (piece.end % bitsPerRow) : first;
      const place = { x: column * bitWidth, y, width: widthOf(piece), height };
      pieces.push({ piece, ...place, label: labels[index] });
    }
    bottom = y + height;
  }
  const isEmpty = rows.length === 0;
  return {
    pieces,
    width: isEmpty ? 0 : bitsPerRow * bitWidth - gap,
    height: isEmpty ? 0 : bottom,
  };
}
