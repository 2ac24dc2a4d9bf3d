import type { Route } from './records';

/** A route from numbers: the x, y and axis of each of its points. */
export const testRoute = ([x, y, axis, ...others]: readonly number[]): Route =>
  x === undefined || y === undefined || axis === undefined
    ? []
    : [{ x, y, axis }, ...testRoute(others)];
