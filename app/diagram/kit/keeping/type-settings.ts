import type { DataMap, DataValue } from '../../engine/config';

// Three rules that look alike: each type's settings say which one they follow.

/** As the least value: any number above 0 will do. */
export const aboveZero = Number.MIN_VALUE;

const isNumber = (value: DataValue | undefined): value is number =>
  typeof value === 'number' && Number.isFinite(value);

/** A number from `least` to `greatest`; anything else gives the fallback. */
export const numberWithin = <Fallback>(
  value: DataValue | undefined,
  fallback: Fallback,
  least: number,
  greatest: number,
): number | Fallback => (isNumber(value) && value >= least && value <= greatest ? value : fallback);

/** A number from `least` on, cut to `greatest`; a smaller one and anything else give the fallback. */
export const numberUpTo = <Fallback>(
  value: DataValue | undefined,
  fallback: Fallback,
  least: number,
  greatest: number,
): number | Fallback =>
  typeof value === 'number' && value >= least ? Math.min(value, greatest) : fallback;

const longestLength = 2000;

/** A length in a graph, such as a spacing or a width to wrap at. */
export const lengthSetting = (section: DataMap, key: string, fallback: number): number =>
  numberUpTo(section.get(key), fallback, aboveZero, longestLength);

/** Any number, moved into the range; anything else gives the fallback. */
export const numberMovedInto = <Fallback>(
  value: DataValue | undefined,
  fallback: Fallback,
  least: number,
  greatest: number,
): number | Fallback => (isNumber(value) ? Math.max(least, Math.min(value, greatest)) : fallback);

export const booleanOr = (value: DataValue | undefined, fallback: boolean): boolean =>
  typeof value === 'boolean' ? value : fallback;

export const textOr = <Fallback>(
  value: DataValue | undefined,
  fallback: Fallback,
): string | Fallback => (typeof value === 'string' ? value : fallback);
