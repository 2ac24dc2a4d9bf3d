import { isOuter } from '../tiles';
import type { HandShape, ScoreGroup, WaitType } from './hand-readings';
import type { ScoreSituation } from './score-request';
import { codeKind } from './tile-codes';
import { isDoubleWind, isValuePair } from './yaku';

interface FuEntry {
  readonly reason: string;
  readonly value: number;
}

export interface FuCount {
  readonly fuList: readonly FuEntry[];
  readonly rawFu: number;
  /** Rounded up, as it pays. */
  readonly fu: number;
}

const waitReasons: Readonly<Partial<Record<WaitType, string>>> = {
  tanki: 'tanki wait',
  'kokushi-wide': 'tanki wait',
  'kokushi-single': 'tanki wait',
  kanchan: 'kanchan wait',
  penchan: 'penchan wait',
};

export function countFu(
  shape: HandShape,
  situation: ScoreSituation,
  { tsumo, pinfu }: { readonly tsumo: boolean; readonly pinfu: boolean },
): FuCount {
  if (!shape.isStandardHand && shape.waitType === 'tanki') {
    return { fuList: [{ reason: 'chiitoitsu', value: 25 }], rawFu: 25, fu: 25 };
  }
  const fuList: FuEntry[] = [{ reason: 'base', value: 20 }, ...pairFu(shape, situation)];
  const wait = waitReasons[shape.waitType];
  if (wait) fuList.push({ reason: wait, value: 2 });

  const isOpen = shape.isStandardHand && shape.groups.some(({ open }) => open);
  if (shape.isStandardHand) {
    fuList.push(...shape.groups.flatMap((group) => setFu(group, tsumo)));
    if (!tsumo && !isOpen) fuList.push({ reason: 'closed ron', value: 10 });
    if (tsumo && !pinfu) fuList.push({ reason: 'tsumo', value: 2 });
  }

  const rawFu = fuList.reduce((sum, { value }) => sum + value, 0);
  const { openPinfuMinimumFu } = situation.ruleset;
  const fu = isOpen && rawFu === 20 ? openPinfuMinimumFu : Math.ceil(rawFu / 10) * 10;
  return { fuList, rawFu, fu };
}

function pairFu(shape: HandShape, situation: ScoreSituation): readonly FuEntry[] {
  const codes = shape.isStandardHand
    ? shape.pair.tiles
    : shape.tiles.filter((code, at) => shape.tiles.indexOf(code) !== at);
  const [kind] = codes.map(codeKind);
  if (kind === undefined || !isValuePair(kind, situation)) return [];
  return isDoubleWind(kind, situation)
    ? [{ reason: 'double wind pair', value: situation.ruleset.doubleWindPairFu }]
    : [{ reason: 'yakuhai pair', value: 2 }];
}

/** A triplet that a discard completed counts as an open one, although the hand stays closed. */
function setFu({ type, tiles, open, isFinalWait }: ScoreGroup, tsumo: boolean): readonly FuEntry[] {
  if (type === 'run') return [];
  const isOpen = open || (isFinalWait && !tsumo);
  const isKan = type !== 'triplet';
  const isOuterSet = tiles.map(codeKind).every(isOuter);
  const name = `${isOpen ? 'open' : 'closed'} ${isKan ? 'kan' : 'triplet'}`;
  const value = (isOpen ? 2 : 4) * (isKan ? 4 : 1) * (isOuterSet ? 2 : 1);
  return [{ reason: `${name} of ${isOuterSet ? 'terminals/honors' : 'simples'}`, value }];
}
