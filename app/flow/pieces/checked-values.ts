import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

import { namesIn } from '../composing/table-names';
import type { StepPattern } from '../song/song-records';
import type { Range, Weights } from '../tables/weights';

/** The number, moved into the range if need be. */
export function within(value: unknown, [low, high]: Range, otherwise: number): number {
  const number = numberOr(value, null);
  return number === null ? otherwise : clamp(number, low, high);
}

export const wholeWithin = (value: unknown, range: Range, otherwise: number): number =>
  Math.round(within(value, range, otherwise));

/** The value, if it is one of the list. */
export const oneOf = <Member>(list: readonly Member[], value: unknown): Member | undefined =>
  list.find((member) => member === value);

/** The value, if it is a name of the table. */
export const nameIn = <Name extends string>(
  table: Readonly<Partial<Record<Name, unknown>>>,
  value: unknown,
): Name | undefined => oneOf(namesIn(table), value);

/** The members of a list that `read` makes something of; none where the value is no list. */
export const listOf = <Member>(
  value: unknown,
  read: (entry: unknown) => Member | undefined,
): Member[] =>
  Array.isArray(value)
    ? value.flatMap((entry: unknown) => {
        const member = read(entry);
        return member === undefined ? [] : [member];
      })
    : [];

/** The weights of known keys, in the order in which they were saved. */
export function weightsOf<Key extends string | number>(
  value: unknown,
  keys: readonly Key[],
  otherwise: Weights<Key>,
): Weights<Key> {
  const weights: Partial<Record<Key, number>> = {};
  for (const [name, weight] of Object.entries(fieldsOf(value))) {
    const key = keys.find((known) => String(known) === name);
    if (key !== undefined) weights[key] = Math.max(0, numberOr(weight, 0));
  }
  return Object.keys(weights).length > 0 ? weights : otherwise;
}

/** Whole steps as a mask of at most `len` bits. */
export const stepsIn = (value: unknown, len: number): number =>
  Number.isSafeInteger(value) ? Number(value) & (2 ** len - 1) : 0;

/** A pattern in which something sounds. */
export function patternOf(value: unknown, longest = 16): StepPattern | undefined {
  const { len, pat } = fieldsOf(value);
  if (typeof len !== 'number' || !Number.isInteger(len) || len < 2 || len > longest) {
    return undefined;
  }
  const steps = stepsIn(pat, len);
  return steps > 0 ? { len, pat: steps } : undefined;
}
