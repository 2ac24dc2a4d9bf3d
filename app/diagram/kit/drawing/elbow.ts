import { path } from './svg-path';

/** A line from (x, top) down to the height `y` and around a corner to `end`, as path data. */
export const elbow = (x: number, top: number, end: number, y: number, radius: number): string =>
  path`M${x},${top}V${y - radius}Q${x},${y} ${x + radius},${y}H${end}`;
