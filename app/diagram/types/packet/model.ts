import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A field as it was written. */
export interface PacketField {
  readonly start?: number;
  readonly end?: number;
  readonly bits?: number;
  readonly label: string;
}

/** What stands in one row of a field: all of it, or a piece of one that was cut at a row's end. */
export interface PacketPiece {
  readonly start: number;
  readonly end: number;
  readonly isCut: boolean;
  readonly label: string;
}

type PacketRows = readonly (readonly PacketPiece[])[];

export interface PacketModel extends DocumentTexts {
  readonly type: 'packet';
  readonly bitsPerRow: number;
  readonly rows: PacketRows;
}

/** What lies further down isn't drawn. */
export const mostRows = 10_000;

function fail(message: string): never {
  throw new DravikError(message, 'semantic', { type: 'packet' });
}

/** Gives every field its first and last bit: they follow each other without gaps. */
export function placeFields(fields: readonly PacketField[]): readonly PacketPiece[] {
  let next = 0;
  return fields.map((field) => {
    const { start = next, end, bits, label } = field;
    if (end !== undefined && end < start) {
      fail(`Packet block ${start} - ${end} is invalid. End must be greater than start.`);
    }
    if (start !== next) {
      fail(
        `Packet block ${start} - ${end ?? start} is not contiguous. It should start from ${next}.`,
      );
    }
    if (bits === 0) fail(`Packet block ${start} is invalid. Cannot have a zero bit field.`);
    const last = end ?? start + (bits ?? 1) - 1;
    next = last + 1;
    return { start, end: last, isCut: false, label };
  });
}

/** Cuts fields at the ends of rows. */
export function cutIntoRows(fields: readonly PacketPiece[], bitsPerRow: number): PacketRows {
  const rows: PacketPiece[][] = [];
  for (const { start, end, label } of fields) {
    for (let from = start; from <= end;) {
      const row = Math.floor(from / bitsPerRow);
      if (row >= mostRows) return rows;
      const to = Math.min(end, (row + 1) * bitsPerRow - 1);
      const isCut = from > start || to < end;
      (rows[row] ??= []).push({ start: from, end: to, isCut, label });
      from = to + 1;
    }
  }
  return rows;
}

/** The fields again, for rows of another length. */
export function joinPieces({ rows, bitsPerRow }: PacketModel): readonly PacketPiece[] {
  const fields: PacketPiece[] = [];
  for (const piece of rows.flat()) {
    const last = fields.at(-1);
    const goesOn =
      last?.isCut && piece.isCut && last.label === piece.label && piece.start % bitsPerRow === 0;
    if (last && goesOn) fields[fields.length - 1] = { ...last, end: piece.end };
    else fields.push(piece);
  }
  return fields;
}
