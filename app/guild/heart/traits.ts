import { numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { traitKeys, type TraitKey, type Traits } from '../people/servant-record';
import type { Feeling } from './feeling';

interface Trait {
  readonly name: string;
  readonly hint: string;
  readonly low: string;
  readonly high: string;
}

/** The axes of a character, as the user sets them. */
export const traitTable: Readonly<Record<TraitKey, Trait>> = {
  e: {
    name: '외향성',
    hint: '제 얘기를 얼마나 꺼내고, 먼저 말을 거나',
    low: '조용함',
    high: '활발함',
  },
  a: {
    name: '우호성',
    hint: '맞춰 주고 북돋우나, 딴지 걸고 놀리나',
    low: '까칠함',
    high: '다정함',
  },
  c: {
    name: '성실성',
    hint: '챙기고 반듯한가, 되는 대로 엉뚱한가',
    low: '덜렁댐',
    high: '꼼꼼함',
  },
  n: {
    name: '신경성',
    hint: '기분이 얼마나 출렁이고, 걱정을 얼마나 하나',
    low: '무던함',
    high: '예민함',
  },
  o: {
    name: '개방성',
    hint: '엉뚱한 말과 궁금한 것이 얼마나 많나',
    low: '현실적',
    high: '별남',
  },
};

export const traitLevels = [-2, -1, 0, 1, 2] as const;

/** From -2 to 2. */
export const traitValue = (traits: Traits | undefined, key: TraitKey): number =>
  clamp(numberOr(traits?.[key], 0), -2, 2);

/** The same as a whole number. */
export const traitLevel = (traits: Traits | undefined, key: TraitKey): number =>
  Math.round(traitValue(traits, key));

/** The same from -1 to 1. */
export const traitHalf = (traits: Traits | undefined, key: TraitKey): number =>
  traitValue(traits, key) / 2;

export function traitLevelWord(key: TraitKey, level: number): string {
  if (level === 0) return '보통';
  const word = level < 0 ? traitTable[key].low : traitTable[key].high;
  return Math.abs(level) === 2 ? `아주 ${word}` : word;
}

/** From 0 to 1: only who worries more than others does so here. */
export const neuroticismWeight = (traits: Traits | undefined): number =>
  Math.max(0, traitLevel(traits, 'n') / 2);

/** How strongly what happens moves the servant: 0.5 to 1.5. */
export const moodSensitivity = (traits: Traits | undefined): number =>
  1 + traitLevel(traits, 'n') / 4;

/** What shifts a character for the moment. */
interface TraitMoment {
  readonly feeling?: Pick<Feeling, 'p' | 'a' | 'd'>;
  /** Of the bond, 0 to 4. */
  readonly stage?: number;
  readonly hour?: number;
}

function traitShift({
  feeling,
  stage = 2,
  hour = 12,
}: TraitMoment): Readonly<Record<TraitKey, number>> {
  const { p, a, d } = feeling ?? { p: 0, a: 0, d: 0 };
  const closeness = (stage - 2) / 2;
  const late = hour < 5 ? 1 : 0;
  const shift = (value: number) => clamp(value, -1, 1);
  return {
    e: shift(0.8 * a + 0.4 * p + 0.4 * d + 0.5 * closeness - 0.3 * late),
    a: shift(p + 0.3 * closeness),
    c: shift(-0.3 * a),
    n: shift(-0.8 * p + 0.4 * a - 0.4 * d),
    o: shift(0.4 * a + 0.3 * p),
  };
}

/** The character as it shows at the moment, not in whole numbers. */
export function shiftedTraits(traits: Traits | undefined, moment: TraitMoment): Traits {
  const shift = traitShift(moment);
  return Object.fromEntries(
    traitKeys.map((key) => [key, clamp(traitLevel(traits, key) + shift[key], -2, 2)]),
  );
}

/** How the moment shifts a character, such as "조금 활발함 · 다정함", or "". */
export function traitShiftWords(moment: TraitMoment): string {
  const shift = traitShift(moment);
  return traitKeys
    .filter((key) => Math.abs(shift[key]) >= 0.25)
    .map((key) => {
      const word = shift[key] < 0 ? traitTable[key].low : traitTable[key].high;
      return Math.abs(shift[key]) < 0.7 ? `조금 ${word}` : word;
    })
    .join(' · ');
}
