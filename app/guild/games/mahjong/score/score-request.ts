import type { TileCode } from './tile-codes';

/** In turn order. */
export const scoreWinds = ['east', 'south', 'west', 'north'] as const;
export type ScoreWind = (typeof scoreWinds)[number];

export type SetType = 'run' | 'triplet' | 'daiminkan' | 'shouminkan' | 'ankan';

export interface ScoreMeld {
  readonly type: SetType;
  readonly tiles: readonly TileCode[];
  /** Whose discard was called; absent for a concealed kan. */
  readonly from?: ScoreWind;
  /** Where the called tile stands in `tiles`. */
  readonly calledIndex?: number;
}

export interface Ruleset {
  /** All simples count in an open hand, too. */
  readonly openTanyao: boolean;
  /** For a pair of the wind that is the round's and the seat's at once. */
  readonly doubleWindPairFu: number;
  /** For an open hand without any fu of its own. */
  readonly openPinfuMinimumFu: number;
  /** 4 han 30 fu and 3 han 60 fu are rounded up to a mangan. */
  readonly kiriageMangan: boolean;
  /** 13 han make a yakuman. */
  readonly kazoeYakuman: boolean;
  /** Four equal tiles may be two of the seven pairs. */
  readonly kansaiChiitoitsu: boolean;
  /** Which yakuman count twice in their rarest form. */
  readonly doubleYakuman: {
    readonly daisuushii: boolean;
    readonly kokushi13Wait: boolean;
    readonly suuankouTanki: boolean;
    readonly junseiChuuren: boolean;
  };
  /** How many red fives there are of each suit. */
  readonly akaDora: { readonly manzu: number; readonly pinzu: number; readonly souzu: number };
}

const usualRules: Ruleset = {
  openTanyao: true,
  doubleWindPairFu: 4,
  openPinfuMinimumFu: 30,
  kiriageMangan: false,
  kazoeYakuman: true,
  kansaiChiitoitsu: false,
  doubleYakuman: {
    daisuushii: false,
    kokushi13Wait: false,
    suuankouTanki: false,
    junseiChuuren: false,
  },
  akaDora: { manzu: 1, pinzu: 1, souzu: 1 },
};

export interface ScoreSituation {
  readonly roundWind: ScoreWind;
  readonly seatWind: ScoreWind;
  readonly doraIndicators: readonly TileCode[];
  readonly uradoraIndicators: readonly TileCode[];
  readonly isRiichi: boolean;
  readonly isDoubleRiichi: boolean;
  readonly isIppatsu: boolean;
  readonly isHaitei: boolean;
  readonly isHoutei: boolean;
  readonly isRinshan: boolean;
  readonly isChankan: boolean;
  readonly isTenhou: boolean;
  readonly isChiihou: boolean;
  /** Carried along; what repeats cost is added by whoever settles the hand. */
  readonly honbaCount: number;
  readonly ruleset: Ruleset;
}

interface GivenRules extends Partial<Omit<Ruleset, 'doubleYakuman' | 'akaDora'>> {
  readonly doubleYakuman?: Partial<Ruleset['doubleYakuman']>;
  readonly akaDora?: Partial<Ruleset['akaDora']>;
}

export interface GivenSituation extends Partial<Omit<ScoreSituation, 'ruleset'>> {
  readonly ruleset?: GivenRules;
}

export interface ScoreRequest {
  /** The concealed tiles without the winning one. */
  readonly closedTiles: readonly TileCode[];
  readonly openMelds?: readonly ScoreMeld[];
  readonly winningTile: {
    readonly tile: TileCode;
    /** Whose discard it is; absent for a tile that was drawn. */
    readonly from?: ScoreWind;
    readonly isTsumo?: boolean;
  };
  readonly gameState?: GivenSituation;
}

export const makeScoreSituation = ({
  ruleset,
  ...fields
}: GivenSituation = {}): ScoreSituation => ({
  roundWind: 'east',
  seatWind: 'south',
  doraIndicators: [],
  uradoraIndicators: [],
  isRiichi: false,
  isDoubleRiichi: false,
  isIppatsu: false,
  isHaitei: false,
  isHoutei: false,
  isRinshan: false,
  isChankan: false,
  isTenhou: false,
  isChiihou: false,
  honbaCount: 0,
  ...fields,
  ruleset: {
    ...usualRules,
    ...ruleset,
    doubleYakuman: { ...usualRules.doubleYakuman, ...ruleset?.doubleYakuman },
    akaDora: { ...usualRules.akaDora, ...ruleset?.akaDora },
  },
});

/** Fails for a called meld that doesn't say whose tile it took. */
export function makeScoreMeld({ type, tiles, from, calledIndex = 0 }: ScoreMeld): ScoreMeld {
  if (type === 'ankan') return { type, tiles };
  if (!from) {
    throw new Error(`A ${type} meld is formed by calling a tile, so it needs a \`from\` seat.`);
  }
  return { type, tiles, from, calledIndex };
}
