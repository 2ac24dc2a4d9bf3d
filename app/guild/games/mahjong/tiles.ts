import type { MahjongHand, TileId, TileKind } from '../game-records';

type Suit = 'm' | 'p' | 's' | 'z';

export const kindCount = 34;
const redFives = new Set([16, 52, 88]);
const honours = ['동', '남', '서', '북', '백', '발', '중'];
const suitWords = { m: '만', p: '통', s: '삭', z: '' };

export const tileKind = (tile: TileId): TileKind => tile >> 2;

/** The first copy of each suit's five is red, and worth more. */
export const isRedFive = (tile: TileId): boolean => redFives.has(tile);

export const kindSuit = (kind: TileKind): Suit =>
  kind < 9 ? 'm' : kind < 18 ? 'p' : kind < 27 ? 's' : 'z';

/** 1 to 9 in the suits; 1 to 4 for the winds, 5 to 7 for the dragons. */
export const kindNumber = (kind: TileKind): number => (kind < 27 ? (kind % 9) + 1 : kind - 26);

export const isHonour = (kind: TileKind): boolean => kind >= 27;

/** Whether the kind is a 1, a 9 or an honour. */
export const isOuter = (kind: TileKind): boolean =>
  isHonour(kind) || kindNumber(kind) === 1 || kindNumber(kind) === 9;

/** As the scorer reads it: "5m", "0m" for the red one, "1z" to "7z" for the honours. */
export const tileCode = (tile: TileId): string =>
  `${isRedFive(tile) ? 0 : kindNumber(tileKind(tile))}${kindSuit(tileKind(tile))}`;

export const kindName = (kind: TileKind): string =>
  honours[kind - 27] ?? `${kindNumber(kind)}${suitWords[kindSuit(kind)]}`;

export const tileName = (tile: TileId): string =>
  `${isRedFive(tile) ? '적' : ''}${kindName(tileKind(tile))}`;

/** By kind; the red five, whose id is the lowest of its kind, stands before the others. */
export const sortTiles = (tiles: readonly TileId[]): TileId[] =>
  tiles.toSorted((one, other) => one - other);

export function kindCounts(tiles: readonly TileId[]): number[] {
  const counts = Array<number>(kindCount).fill(0);
  for (const tile of tiles) counts[tileKind(tile)] = (counts[tileKind(tile)] ?? 0) + 1;
  return counts;
}

/** The kind that an indicator makes dora: the next one, in a circle. */
export function nextKind(kind: TileKind): TileKind {
  const [first, size] =
    kind < 27 ? [kind - (kind % 9), 9] : kind < 31 ? ([27, 4] as const) : ([31, 3] as const);
  return first + ((kind - first + 1) % size);
}

/**
 * The tiles turned over in the dead wall. Each replacement draw moves its tiles one place to the front,
 * so the first indicator is looked for where it lies by now.
 */
export const doraIndicators = ({ dead, dora }: Pick<MahjongHand, 'dead' | 'dora'>): TileId[] =>
  dead.slice(5 - dora, 5);

/** The tiles below the indicators, which count for a winner in riichi. */
export const uraIndicators = ({ dead, dora }: Pick<MahjongHand, 'dead' | 'dora'>): TileId[] =>
  dead.slice(10 - dora, 10);
