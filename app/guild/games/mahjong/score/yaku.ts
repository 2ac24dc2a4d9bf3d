import type { TileKind } from '../../game-records';
import { isHonour, isOuter, kindNumber, kindSuit } from '../tiles';
import type { HandShape } from './hand-readings';
import { scoreWinds, type ScoreSituation, type ScoreWind } from './score-request';
import { codeKind, type TileCode } from './tile-codes';

export interface ScoreYaku {
  readonly name: string;
  /** 0 for a limit hand. */
  readonly han: number;
  readonly limit?: 'yakuman' | 'double-yakuman';
}

/** A reading as the rules look at it. */
interface ReadHand {
  readonly situation: ScoreSituation;
  readonly tsumo: boolean;
  readonly winning: TileKind;
  readonly waitType: HandShape['waitType'];
  /** Nothing was called. */
  readonly closed: boolean;
  readonly kinds: readonly TileKind[];
  /** Seven pairs and thirteen orphans have neither a pair nor sets, so the rules of these pass them over. */
  readonly pair: TileKind | null;
  /** By their lowest tile. */
  readonly runs: readonly TileKind[];
  /** Kans, too. */
  readonly triplets: readonly TileKind[];
  /** The triplets that no discard has completed. */
  readonly concealed: number;
  readonly kans: number;
}

type Holds = (hand: ReadHand) => boolean;

/** Without a value for an open hand, the hand must be closed. */
type Rule = readonly [name: string, closedHan: number, openHan: number | null, holds: Holds];

const winds: readonly TileKind[] = [27, 28, 29, 30];
const dragons: readonly TileKind[] = [31, 32, 33];
const greens: readonly TileKind[] = [19, 20, 21, 23, 25, 32];
const suitStarts: readonly TileKind[] = [0, 9, 18];

const windKind = (wind: ScoreWind): TileKind => 27 + scoreWinds.indexOf(wind);

const countAmong = (kinds: readonly TileKind[], wanted: readonly TileKind[]): number =>
  kinds.filter((kind) => wanted.includes(kind)).length;
const isAmong = (kind: TileKind | null, wanted: readonly TileKind[]): boolean =>
  kind !== null && wanted.includes(kind);

const hasHonour: Holds = ({ kinds }) => kinds.some(isHonour);
const isOneSuit: Holds = ({ kinds }) =>
  new Set(kinds.filter((kind) => !isHonour(kind)).map(kindSuit)).size === 1;

/** How many times two equal runs stand together: four equal ones are two pairs. */
const runPairs = ({ runs }: ReadHand): number =>
  [...new Set(runs)].reduce((sum, run) => sum + Math.floor(countAmong(runs, [run]) / 2), 0);

const isInAllSuits = (firsts: readonly TileKind[]): boolean =>
  firsts.some((kind) => kind < 9 && firsts.includes(kind + 9) && firsts.includes(kind + 18));

/** With a run among the sets; otherwise all tiles are outer ones, which is worth more. */
const isOuterInEachSet: Holds = ({ pair, runs, triplets }) =>
  runs.length > 0 &&
  runs.every((first) => isOuter(first) || isOuter(first + 2)) &&
  triplets.every(isOuter) &&
  pair !== null &&
  isOuter(pair);

const isPinfu: Holds = ({ waitType, runs, pair, situation }) =>
  waitType === 'ryanmen' && runs.length === 4 && pair !== null && !isValuePair(pair, situation);

/** The numbers left over when 1112345678999 is taken away; null where the tiles don't hold that. */
function nineGatesRest(kinds: readonly TileKind[]): readonly TileKind[] | null {
  const rest = kinds.map(kindNumber);
  for (const number of [1, 1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 9, 9]) {
    const at = rest.indexOf(number);
    if (at < 0) return null;
    rest.splice(at, 1);
  }
  return rest;
}

const isNineGates: Holds = (hand) =>
  hand.closed &&
  hand.kinds.length === 14 &&
  isOneSuit(hand) &&
  !hasHonour(hand) &&
  nineGatesRest(hand.kinds) !== null;

export const isValuePair = (kind: TileKind, { roundWind, seatWind }: ScoreSituation): boolean =>
  dragons.includes(kind) || kind === windKind(roundWind) || kind === windKind(seatWind);

export const isDoubleWind = (kind: TileKind, { roundWind, seatWind }: ScoreSituation): boolean =>
  kind === windKind(roundWind) && kind === windKind(seatWind);

/** Where one of these holds, nothing else counts. The last column says when it counts twice. */
const limitRules: readonly (readonly [name: string, holds: Holds, twice?: Holds])[] = [
  [
    'kokushi-musou',
    ({ waitType }) => waitType.startsWith('kokushi'),
    ({ waitType, situation }) =>
      waitType === 'kokushi-wide' && situation.ruleset.doubleYakuman.kokushi13Wait,
  ],
  [
    'tenhou',
    ({ closed, tsumo, situation }) =>
      closed && tsumo && situation.isTenhou && situation.seatWind === 'east',
  ],
  [
    'chiihou',
    ({ closed, tsumo, situation }) =>
      closed && tsumo && situation.isChiihou && situation.seatWind !== 'east',
  ],
  [
    'suuankou',
    ({ concealed }) => concealed === 4,
    ({ waitType, situation }) =>
      waitType === 'tanki' && situation.ruleset.doubleYakuman.suuankouTanki,
  ],
  ['suukantsu', ({ kans }) => kans === 4],
  ['daisangen', ({ triplets }) => countAmong(triplets, dragons) === 3],
  [
    'shousuushii',
    ({ triplets, pair }) => countAmong(triplets, winds) === 3 && isAmong(pair, winds),
  ],
  [
    'daisuushii',
    ({ triplets }) => countAmong(triplets, winds) === 4,
    ({ situation }) => situation.ruleset.doubleYakuman.daisuushii,
  ],
  ['tsuuiisou', ({ kinds }) => kinds.every(isHonour)],
  ['chinroutou', ({ kinds }) => kinds.every((kind) => isOuter(kind) && !isHonour(kind))],
  ['ryuuiisou', ({ kinds }) => kinds.every((kind) => greens.includes(kind))],
  [
    'chuuren-poutou',
    isNineGates,
    ({ kinds, winning, situation }) =>
      situation.ruleset.doubleYakuman.junseiChuuren &&
      nineGatesRest(kinds)?.[0] === kindNumber(winning),
  ],
];

const situationRules: readonly Rule[] = [
  ['chiitoitsu', 2, null, ({ pair, waitType }) => pair === null && waitType === 'tanki'],
  ['double-riichi', 2, null, ({ situation }) => situation.isDoubleRiichi],
  ['riichi', 1, null, ({ situation }) => situation.isRiichi && !situation.isDoubleRiichi],
  [
    'ippatsu',
    1,
    null,
    ({ situation: { isRiichi, isDoubleRiichi, isIppatsu } }) =>
      (isRiichi || isDoubleRiichi) && isIppatsu,
  ],
  ['haitei', 1, 1, ({ tsumo, situation }) => tsumo && situation.isHaitei],
  ['houtei', 1, 1, ({ tsumo, situation }) => !tsumo && situation.isHoutei],
  ['rinshan-kaihou', 1, 1, ({ tsumo, situation }) => tsumo && situation.isRinshan],
  ['chankan', 1, 1, ({ tsumo, situation }) => !tsumo && situation.isChankan],
];

const handRules: readonly Rule[] = [
  ['menzen-tsumo', 1, null, ({ tsumo }) => tsumo],
  ['pinfu', 1, null, isPinfu],
  [
    'tanyao',
    1,
    1,
    ({ kinds, closed, situation }) =>
      !kinds.some(isOuter) && (closed || situation.ruleset.openTanyao),
  ],
  ['iipeiko', 1, null, (hand) => runPairs(hand) === 1],
  ['ryanpeikou', 3, null, (hand) => runPairs(hand) === 2],
  ['sanankou', 2, 2, ({ concealed }) => concealed === 3],
  ['toitoi', 2, 2, ({ triplets }) => triplets.length === 4],
  ['honitsu', 3, 2, (hand) => isOneSuit(hand) && hasHonour(hand)],
  ['chinitsu', 6, 5, (hand) => isOneSuit(hand) && !hasHonour(hand)],
  ['chanta', 2, 1, (hand) => isOuterInEachSet(hand) && hasHonour(hand)],
  ['junchan', 3, 2, (hand) => isOuterInEachSet(hand) && !hasHonour(hand)],
  ['honroutou', 2, 2, ({ kinds }) => kinds.every(isOuter)],
  ['sanshoku', 2, 1, ({ runs }) => isInAllSuits(runs)],
  ['sanshoku-doukou', 2, 2, ({ triplets }) => isInAllSuits(triplets)],
  [
    'ittsuu',
    2,
    1,
    ({ runs }) =>
      suitStarts.some((suit) => [0, 3, 6].every((number) => runs.includes(suit + number))),
  ],
  ['sankantsu', 2, 2, ({ kans }) => kans === 3],
  [
    'shousangen',
    2,
    2,
    ({ triplets, pair }) => countAmong(triplets, dragons) === 2 && isAmong(pair, dragons),
  ],
];

/** What a reading is worth by its tiles and by how it was won. */
export function yakuOf(
  shape: HandShape,
  situation: ScoreSituation,
  won: { readonly tile: TileCode; readonly tsumo: boolean },
): ScoreYaku[] {
  const hand = readHand(shape, situation, won);
  const limits = limitRules.filter(([, holds]) => holds(hand));
  if (limits.length > 0) {
    return limits.map(([name, , twice]) => ({
      name,
      han: 0,
      limit: twice?.(hand) ? 'double-yakuman' : 'yakuman',
    }));
  }
  const worth = (rules: readonly Rule[]): ScoreYaku[] =>
    rules.flatMap(([name, closedHan, openHan, holds]) => {
      const han = hand.closed ? closedHan : openHan;
      return han !== null && holds(hand) ? [{ name, han }] : [];
    });
  return [...worth(situationRules), ...valueTriplets(hand), ...worth(handRules)];
}

function valueTriplets({ triplets, situation }: ReadHand): ScoreYaku[] {
  const values: readonly (readonly [string, TileKind])[] = [
    ['round-wind', windKind(situation.roundWind)],
    ['seat-wind', windKind(situation.seatWind)],
    ['haku', 31],
    ['hatsu', 32],
    ['chun', 33],
  ];
  return triplets.flatMap((triplet) =>
    values.filter(([, kind]) => kind === triplet).map(([name]) => ({ name, han: 1 })),
  );
}

function readHand(
  shape: HandShape,
  situation: ScoreSituation,
  { tile, tsumo }: { readonly tile: TileCode; readonly tsumo: boolean },
): ReadHand {
  const groups = shape.isStandardHand ? shape.groups : [];
  const firstKind = (codes: readonly TileCode[]) => Math.min(...codes.map(codeKind));
  const triplets = groups.filter(({ type }) => type !== 'run');
  return {
    situation,
    tsumo,
    winning: codeKind(tile),
    waitType: shape.waitType,
    closed: groups.every(({ open }) => !open),
    kinds: shapeCodes(shape).map(codeKind),
    pair: shape.isStandardHand ? firstKind(shape.pair.tiles) : null,
    runs: groups.filter(({ type }) => type === 'run').map(({ tiles }) => firstKind(tiles)),
    triplets: triplets.map(({ tiles }) => firstKind(tiles)),
    concealed: triplets.filter(({ open, isFinalWait }) => !open && (tsumo || !isFinalWait)).length,
    kans: triplets.filter(({ type }) => type !== 'triplet').length,
  };
}

/** All tiles of a reading, the called ones included. */
export const shapeCodes = (shape: HandShape): readonly TileCode[] =>
  shape.isStandardHand
    ? [...shape.pair.tiles, ...shape.groups.flatMap(({ tiles }) => tiles)]
    : shape.tiles;
