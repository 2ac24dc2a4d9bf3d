import { clamp } from '~/base/numbers';
import { traitKeys } from '~/guild/people/servant-record';

/** The distance of the highest level from the middle, in the drawing's units. */
export const outerRadius = 84;

export interface Point {
  readonly x: number;
  readonly y: number;
}

const turn = (2 * Math.PI) / traitKeys.length;

/** The first axis points up, the others follow clockwise. */
export function pointAt(axis: number, radius: number): Point {
  const angle = axis * turn - Math.PI / 2;
  return { x: radius * Math.cos(angle), y: radius * Math.sin(angle) };
}

/** From -2 to 2; the lowest level is no point, either. */
export const radiusOf = (level: number): number => (outerRadius * (level + 3)) / 5;

export const polygonPoints = (levels: readonly number[]): string =>
  levels
    .map((level, axis) => pointAt(axis, radiusOf(level)))
    .map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`)
    .join(' ');

/** The axis to which a point is nearest. */
export function axisNear({ x, y }: Point): number {
  const { length } = traitKeys;
  return (Math.round((Math.atan2(y, x) + Math.PI / 2) / turn) + length) % length;
}

/** The level that a point means on an axis, also beyond its ends. */
export function levelNear({ x, y }: Point, axis: number): number {
  const { x: towardsX, y: towardsY } = pointAt(axis, 1);
  const reach = x * towardsX + y * towardsY;
  // Without a minus before the zero.
  return clamp(Math.round((reach / outerRadius) * 5 - 3), -2, 2) + 0;
}
