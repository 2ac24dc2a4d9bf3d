import type { Weights } from '../tables/weights';

/** Numbers from 0 up to 1. */
export type RandomSource = () => number;

/** A member of the list, by weight; any of them when no weight is above 0. */
export function weightedChoice<Member extends NonNullable<unknown> | null>(
  list: readonly Member[],
  weightOf: (member: Member) => number,
  random: RandomSource,
): Member {
  const weights = list.map(weightOf);
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  if (!(total > 0)) return memberAt(list, Math.floor(random() * list.length));
  let left = random() * total;
  const index = weights.findIndex((weight) => (left -= weight) <= 0);
  return memberAt(list, index < 0 ? list.length - 1 : index);
}

/** A key of the table, by weight, as a text. */
export function weightedKey<Key extends string | number>(
  table: Weights<Key>,
  random: RandomSource,
): `${Key}` {
  const entries = Object.entries<number | undefined>(table) as [`${Key}`, number][];
  const total = entries.reduce((sum, [, weight]) => sum + weight, 0);
  let left = random() * total;
  const [key] = entries.find(([, weight]) => (left -= weight) <= 0) ?? memberAt(entries, 0);
  return key;
}

/** For lists that hold something at the place: an empty one is a mistake of the caller. */
export function memberAt<Member extends NonNullable<unknown> | null>(
  list: readonly Member[],
  index: number,
): Member {
  const member = list[index];
  if (member === undefined) throw new RangeError(`No member ${index} of ${list.length}.`);
  return member;
}
