import type { TileKind } from '../../game-records';
import { kindNumber, kindSuit } from '../tiles';

/** A tile as the scorer is given it: "1m" to "9s", "0m" for a red five, "1z" to "7z" for the honours. */
export type TileCode = string;

const firstKinds = new Map([
  ['m', 0],
  ['p', 9],
  ['s', 18],
  ['z', 27],
]);

export const isTileCode = (code: TileCode): boolean => /^(\d[mps]|[1-7]z)$/.test(code);

export const isRedCode = (code: TileCode): boolean => code.startsWith('0');

/** A red five is of the same kind as the others. */
export const codeKind = (code: TileCode): TileKind =>
  (firstKinds.get(code.slice(1)) ?? 0) + (isRedCode(code) ? 5 : Number(code[0])) - 1;

export const kindCode = (kind: TileKind): TileCode => `${kindNumber(kind)}${kindSuit(kind)}`;
