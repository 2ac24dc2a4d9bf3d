import type { Box } from '../../layout/records';
import type { Point, RoutePoint } from '../../layout/route-points';
import { acrossSide, alongSide, isUpright, outwardOf, type Side } from '../../layout/sides';
import { shapeInset } from './shape-catalogue';

/** A point this close to a side lies on it. */
const sideTolerance = 0.5;

/** The side of a box on which a point lies; nothing for none. */
export function boxSide(point: Point | undefined, box: Readonly<Box>): Side | undefined {
  if (!point) return undefined;
  const dx = point.x - box.x;
  const dy = point.y - box.y;
  if (Math.abs(Math.abs(dy) - box.h / 2) < sideTolerance) return dy < 0 ? 'top' : 'bottom';
  if (Math.abs(Math.abs(dx) - box.w / 2) < sideTolerance) return dx < 0 ? 'left' : 'right';
  return undefined;
}

/** Where an edge ends that the layout led to the side of a box: on the outline of the shape that is drawn there. */
export function endOnShape(
  end: RoutePoint,
  { shape, w, h }: { readonly shape: string; readonly w: number; readonly h: number },
  box: Readonly<Box> & { readonly isGroup: boolean },
): RoutePoint {
  const side = box.isGroup ? undefined : boxSide(end, box);
  if (!side) return end;
  const [along, across] = [alongSide(side), acrossSide(side)];
  const spare = (isUpright(side) ? box.w - w : box.h - h) / 2;
  const distance = shapeInset(shape, w, h, side, end[along] - box[along]) + spare;
  return { ...end, [across]: end[across] - outwardOf(side) * distance };
}
