import type { IconHook } from '../../engine/type-module';
import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import { drawLabel } from '../drawing/label-drawing';
import type { LabelLayout } from '../drawing/label-types';

/** Where edges pass: the x of every route point by its y, rounded. */
export type RouteXs = Map<number, number[]>;

/** How far a title reaches into a group's inner margin. */
const marginOverlap = 6;
/** A title at this distance from an edge needs no better place. */
const clearance = 6;
/** How near a title may come to the border when there is no other place between the edges. */
const leastMargin = 4;
const collisionMargin = 4;
/** A place must be clearer by more than this to be preferred to an earlier one. */
const worthMoving = 0.5;

export function indexRouteXs(xsByY: RouteXs, route: readonly Point[]): void {
  for (const { x, y } of route) {
    const height = Math.round(y);
    const xs = xsByY.get(height);
    if (xs) xs.push(x);
    else xsByY.set(height, [x]);
  }
}

/** Where edges cross the upper border of a group. */
const crossings = (box: Readonly<Box>, xsByY: RouteXs) =>
  (xsByY.get(Math.round(box.y - box.h / 2)) ?? []).filter((x) => Math.abs(x - box.x) < box.w / 2);

/** The x of a title's middle on the upper border of its group, clear of the edges that cross it if possible. */
export function placeGroupTitle(
  box: Readonly<Box>,
  titleWidth: number,
  xsByY: RouteXs,
  pad: number,
): number {
  if (titleWidth === 0) return box.x;
  const half = titleWidth / 2;
  const reach = box.w / 2 - pad + marginOverlap - half;
  const xs = crossings(box, xsByY);
  const besideEdges = xs
    .flatMap((x) => [x - half - clearance, x + half + clearance])
    .filter((x) => Math.abs(x - box.x) + half <= box.w / 2 - leastMargin)
    .sort((one, other) => one - other);
  let best = box.x - reach;
  let mostRoom = -Infinity;
  for (const candidate of [box.x - reach, box.x, box.x + reach, ...besideEdges]) {
    const room = xs.reduce((least, x) => Math.min(least, Math.abs(x - candidate) - half), Infinity);
    if (room >= clearance) return candidate;
    if (room > mostRoom + worthMoving) {
      best = candidate;
      mostRoom = room;
    }
  }
  return best;
}

/** Whether an edge still runs through the title: it is drawn above the edges then, by `drawGroupTitle`. */
export const titleHitsEdge = (
  box: Readonly<Box>,
  titleWidth: number,
  titleX: number,
  xsByY: RouteXs,
): boolean =>
  titleWidth > 0 &&
  crossings(box, xsByY).some((x) => Math.abs(x - titleX) < titleWidth / 2 + collisionMargin);

/** A title over the edges, with a halo in the colour of the ground on which it stands. `id` is escaped. */
export function drawGroupTitle(
  layout: LabelLayout,
  x: number,
  y: number,
  attrs: string,
  id: string,
  ground: string,
  icons?: IconHook,
): string {
  const halo = ` fill="none" stroke="${ground}" stroke-width="5" stroke-linejoin="round"`;
  return (
    `<g class="dravik-cluster-title" data-id="${id}">` +
    `${drawLabel(layout, x, y, halo, icons)}${drawLabel(layout, x, y, attrs, icons)}</g>`
  );
}
