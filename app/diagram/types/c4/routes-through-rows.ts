import type { Point } from '../../layout/route-points';
import { Axis, portsOf, withEnds } from './axis';
import { onLine, wideLabel, type FoundRoute } from './label-piece';
import { hits, type FormedBox } from './outlines';
import type { RouteGrid } from './route-grid';

/** How far lines keep from the boxes that they pass, or up to so many steps more. */
const clearance = 14;
const stepAside = 7;
const steps = [0, 1, 2, 3];
/** What makes a way longer in the search: crossing a line, and running close beside one. */
const crossingCost = 100;
const closenessCost = 400;

const upright = new Axis(false);

/**
 * Leads a line from the top or bottom of a box through the free strips between rows and columns to the top or bottom of
 * another. It finds a way where all shorter ones are blocked.
 */
export function routeThroughRows(
  start: FormedBox,
  end: FormedBox,
  obstacles: readonly FormedBox[],
  grid: RouteGrid,
): FoundRoute | undefined {
  const turn = Math.sign(end.x - start.x);
  let best: { readonly cost: number; readonly points: readonly Point[]; claim(): void } | undefined;
  for (const startSide of [1, -1]) {
    for (const endSide of [-1, 1]) {
      const [startPort, endPort] = [upright.side(startSide > 0), upright.side(endSide > 0)];
      const [out = 0] = portsOf(start, startPort, start.x, start.w, turn, grid);
      const [into = 0] = portsOf(end, endPort, end.x, end.w, -turn, grid);
      for (const step of steps) {
        const away = clearance + step * stepAside;
        const firstY = start.y + startSide * (start.h / 2 + away);
        const lastY = end.y + endSide * (end.h / 2 + away);
        for (const x of obstacles.flatMap((box) =>
          [-1, 1].map((side) => box.x + side * (box.w / 2 + away)),
        )) {
          const corners = [
            { x: out, y: firstY },
            { x, y: firstY },
            { x, y: lastY },
            { x: into, y: lastY },
          ];
          if (obstacles.some((box) => hits(box, corners))) continue;
          const points = withEnds(
            start,
            end,
            corners,
            { x: out, y: start.y },
            { x: into, y: end.y },
          );
          if (obstacles.some((box) => box !== start && box !== end && hits(box, points))) continue;
          const cost = costOf(points, grid);
          if (best && cost >= best.cost) continue;
          best = {
            cost,
            points,
            claim() {
              grid.claim(start, startPort, out);
              grid.claim(end, endPort, into);
            },
          };
        }
      }
    }
  }
  if (!best) return undefined;
  best.claim();
  const { points } = best;
  const [, , from = onLine, to = onLine] = points;
  return { points, label: { from, to, normal: onLine, lean: 0, room: wideLabel } };
}

function costOf(points: readonly Point[], grid: RouteGrid): number {
  let cost = crossingCost * grid.crossings(points);
  for (const [index, to] of points.entries()) {
    const from = points[index - 1];
    if (!from) continue;
    cost += Math.abs(to.x - from.x) + Math.abs(to.y - from.y);
    if (!grid.isFree(from, to)) cost += closenessCost;
  }
  return cost;
}
