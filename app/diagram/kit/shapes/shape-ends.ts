import type { Box, Route, Side } from '../../layout/records';
import { shapeInset } from './shape-catalogue';
import { isUpright } from './shape-geometry';

/** A point this close to a side lies on it. */
const sideTolerance = 0.5;

/** The side of a box on which the route's point at `index` lies; -1 for none. */
export function boxSide(route: Readonly<Route>, index: number, box: Readonly<Box>): Side | -1 {
  const dx = (route[index] ?? NaN) - box.x;
  const dy = (route[index + 1] ?? NaN) - box.y;
  if (Math.abs(Math.abs(dy) - box.h / 2) < sideTolerance) return dy < 0 ? 0 : 2;
  if (Math.abs(Math.abs(dx) - box.w / 2) < sideTolerance) return dx < 0 ? 3 : 1;
  return -1;
}

/** Moves an end of a route from the side of its layout box onto the outline of the shape that is drawn there. */
export function clipToShape(
  route: Route,
  index: number,
  { shape, w, h }: { readonly shape: string; readonly w: number; readonly h: number },
  box: Readonly<Box> & { readonly isGroup: boolean },
): void {
  const side = box.isGroup ? -1 : boxSide(route, index, box);
  if (side === -1) return;
  const [along, across] = isUpright(side) ? [index + 1, index] : [index, index + 1];
  const offset = (route[along] ?? 0) - (isUpright(side) ? box.y : box.x);
  const spare = (isUpright(side) ? box.w - w : box.h - h) / 2;
  const distance = shapeInset(shape, w, h, side, offset) + spare;
  const inward = side === 0 || side === 3 ? distance : -distance;
  route[across] = (route[across] ?? 0) + inward;
}
