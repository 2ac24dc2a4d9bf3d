import type { TileKind } from '../../game-records';
import { isHonour, isOuter, kindCount, kindNumber } from '../tiles';
import type { Ruleset, ScoreMeld, ScoreWind, SetType } from './score-request';
import { codeKind, isRedCode, kindCode, type TileCode } from './tile-codes';

export type WaitType =
  | 'tanki'
  | 'shanpon'
  | 'kanchan'
  | 'penchan'
  | 'ryanmen'
  | 'kokushi-wide'
  | 'kokushi-single';

export interface ScoreGroup {
  readonly type: SetType;
  readonly tiles: readonly TileCode[];
  readonly open: boolean;
  readonly from?: ScoreWind;
  readonly calledIndex?: number;
  /** The winning tile completed it. */
  readonly isFinalWait: boolean;
}

interface StandardShape {
  readonly isStandardHand: true;
  readonly waitType: WaitType;
  readonly pair: { readonly tiles: readonly TileCode[]; readonly isFinalWait: boolean };
  readonly groups: readonly ScoreGroup[];
}

/** Seven pairs, or thirteen orphans by the `waitType`. */
interface SpecialShape {
  readonly isStandardHand: false;
  readonly waitType: WaitType;
  readonly tiles: readonly TileCode[];
}

/** One way to read a complete hand, and the tile that it waited for in it. */
export type HandShape = StandardShape | SpecialShape;

interface Split {
  readonly pair: TileKind;
  /** A triplet or a run by its lowest tile. */
  readonly sets: readonly { readonly run: boolean; readonly first: TileKind }[];
}

const kinds = Array.from({ length: kindCount }, (_, kind): TileKind => kind);
const orphans = kinds.filter(isOuter);

function countKinds(codes: readonly TileCode[]): number[] {
  const counts = kinds.map(() => 0);
  for (const kind of codes.map(codeKind)) counts[kind] = (counts[kind] ?? 0) + 1;
  return counts;
}

/** Every way to split the tiles into sets: the lowest tile is in a triplet, or begins a run. */
function groupingsOf(counts: readonly number[]): readonly Split['sets'][] {
  const first = counts.findIndex((count) => count > 0);
  if (first < 0) return [[]];
  const held = (kind: TileKind): number => counts[kind] ?? 0;
  const without = (taken: readonly TileKind[]) => {
    const rest = [...counts];
    for (const kind of taken) rest[kind] = held(kind) - taken.filter((one) => one === kind).length;
    return groupingsOf(rest);
  };
  const triplets = held(first) >= 3 ? without([first, first, first]) : [];
  const beginsRun = !isHonour(first) && kindNumber(first) <= 7;
  const runs =
    beginsRun && held(first + 1) > 0 && held(first + 2) > 0
      ? without([first, first + 1, first + 2])
      : [];
  return [
    ...triplets.map((sets) => [{ run: false, first }, ...sets]),
    ...runs.map((sets) => [{ run: true, first }, ...sets]),
  ];
}

const pairSplits = (counts: readonly number[]): readonly Split[] =>
  kinds
    .filter((kind) => (counts[kind] ?? 0) >= 2)
    .flatMap((pair) =>
      groupingsOf(counts.with(pair, (counts[pair] ?? 0) - 2)).map((sets) => ({ pair, sets })),
    );

function isSevenPairs(counts: readonly number[], { kansaiChiitoitsu }: Ruleset): boolean {
  const held = counts.filter((count) => count > 0);
  const pairs = held.reduce((sum, count) => sum + count / 2, 0);
  return pairs === 7 && held.every((count) => count === 2 || (kansaiChiitoitsu && count === 4));
}

const isOrphans = (counts: readonly number[]): boolean =>
  orphans.every((kind) => (counts[kind] ?? 0) > 0) &&
  orphans.reduce((sum, kind) => sum + (counts[kind] ?? 0), 0) === 14;

/** The tiles that complete the hand, apart from a fifth one of a kind. */
export function finalWaitCodes(
  closedTiles: readonly TileCode[],
  melds: readonly ScoreMeld[],
  ruleset: Ruleset,
): TileCode[] {
  const closed = countKinds(closedTiles);
  const held = countKinds([...closedTiles, ...melds.flatMap(({ tiles }) => tiles)]);
  return kinds
    .filter((kind) => {
      if ((held[kind] ?? 0) >= 4) return false;
      const counts = closed.with(kind, (closed[kind] ?? 0) + 1);
      const isSpecial = melds.length === 0 && (isOrphans(counts) || isSevenPairs(counts, ruleset));
      return isSpecial || pairSplits(counts).length > 0;
    })
    .map(kindCode);
}

/** Every way to read the concealed tiles together with the winning one; none if the hand isn't complete. */
export function handShapes(
  closedTiles: readonly TileCode[],
  melds: readonly ScoreMeld[],
  winning: TileCode,
  ruleset: Ruleset,
): readonly HandShape[] {
  const closed = [...closedTiles, winning];
  const counts = countKinds(closed);
  const won = codeKind(winning);
  const shapes: HandShape[] = [];

  if (melds.length === 0) {
    const tiles = closed
      .map(codeKind)
      .toSorted((one, other) => one - other)
      .map(kindCode);
    if (isOrphans(counts)) {
      const isWide = counts[won] === 2;
      const waitType = isWide ? 'kokushi-wide' : 'kokushi-single';
      shapes.push({ isStandardHand: false, waitType, tiles });
    }
    if (isSevenPairs(counts, ruleset)) {
      shapes.push({ isStandardHand: false, waitType: 'tanki', tiles });
    }
  }
  shapes.push(...pairSplits(counts).flatMap((split) => waitReadings(split, won)));

  const reds = closed.filter(isRedCode);
  const called = melds.map(meldGroup);
  return shapes.map((shape) => {
    const whole = reds.reduce(withRedFive, shape);
    return whole.isStandardHand ? { ...whole, groups: [...whole.groups, ...called] } : whole;
  });
}

const meldGroup = (meld: ScoreMeld): ScoreGroup => ({
  ...meld,
  open: meld.type !== 'ankan',
  isFinalWait: false,
});

/** The winning tile may have completed the pair, or any of the sets that hold it. */
function waitReadings({ pair, sets }: Split, won: TileKind): readonly HandShape[] {
  const read = (waitType: WaitType, completed: number): HandShape => ({
    isStandardHand: true,
    waitType,
    pair: { tiles: [kindCode(pair), kindCode(pair)], isFinalWait: completed < 0 },
    groups: sets.map(({ run, first }, at) => ({
      type: run ? 'run' : 'triplet',
      tiles: [0, 1, 2].map((step) => kindCode(run ? first + step : first)),
      open: false,
      isFinalWait: at === completed,
    })),
  });
  return [
    ...(pair === won ? [read('tanki', -1)] : []),
    ...sets.flatMap(({ run, first }, at) => {
      const holdsWon = run ? won >= first && won <= first + 2 : won === first;
      return holdsWon ? [read(run ? runWait(first, won) : 'shanpon', at)] : [];
    }),
  ];
}

function runWait(first: TileKind, won: TileKind): WaitType {
  if (won === first + 1) return 'kanchan';
  const isAtEdge = isOuter(first) || isOuter(first + 2);
  return isAtEdge && !isOuter(won) ? 'penchan' : 'ryanmen';
}

/** Writes one plain five of the suit as the red one: in the pair, else in the first set that has one. */
function withRedFive(shape: HandShape, red: TileCode): HandShape {
  const plain = kindCode(codeKind(red));
  const redden = (tiles: readonly TileCode[]) => tiles.with(tiles.indexOf(plain), red);
  if (!shape.isStandardHand) return { ...shape, tiles: redden(shape.tiles) };
  const { pair, groups } = shape;
  if (pair.tiles.includes(plain)) return { ...shape, pair: { ...pair, tiles: redden(pair.tiles) } };
  const place = groups.findIndex(({ tiles }) => tiles.includes(plain));
  return {
    ...shape,
    groups: groups.map((group, at) =>
      at === place ? { ...group, tiles: redden(group.tiles) } : group,
    ),
  };
}
