import type { Box, CompoundEdge } from '../../layout/records';
import type { Point } from '../../layout/route-points';

// Lanes are laid out as columns through which the flow runs downward. Where they are rows, what comes from the drawing
// is turned before and what goes there afterwards; a second turn takes back the first.

export const turnedPoint = ({ x, y }: Point, areRows: boolean): Point =>
  areRows ? { x: y, y: x } : { x, y };

export const turnedBox = ({ x, y, w, h }: Readonly<Box>, areRows: boolean): Readonly<Box> =>
  areRows ? { x: y, y: x, w: h, h: w } : { x, y, w, h };

export const turnedLabel = ({ labelX, labelY, labelW, labelH }: CompoundEdge, areRows: boolean) =>
  turnedBox({ x: labelX, y: labelY, w: labelW, h: labelH }, areRows);

/** The box whose corners are the two points. */
export const boxBetween = (one: Point, other: Point): Readonly<Box> => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
  w: Math.abs(one.x - other.x),
  h: Math.abs(one.y - other.y),
});

/** Whether two boxes come closer to each other than `distance`. */
export const overlap = (one: Readonly<Box>, other: Readonly<Box>, distance = 0): boolean =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 + distance &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2 + distance;
