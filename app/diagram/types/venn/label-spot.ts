import type { Point } from '../../layout/route-points';
import { distanceOf, type Circle } from './lens';

/** The search looks at a grid of this many steps to each side of the middle of the smallest circle, then around the best. */
const gridSteps = 10;
const refinements = 40;
const finestStep = 1e-6;
const tolerance = 1e-9;

const directions = Array.from({ length: 8 }, (_, turn) => {
  const angle = (turn * Math.PI) / 4;
  return { x: Math.cos(angle), y: Math.sin(angle) };
});

export interface LabelSpot {
  readonly x: number;
  readonly y: number;
  /** How far it is from the border of its region; negative outside. */
  readonly margin: number;
}

/** The place farthest from the borders of what lies in all circles of `inside` and in none of `outside`. */
export function findLabelSpot(inside: readonly Circle[], outside: readonly Circle[]): LabelSpot {
  const smallest = inside.reduce((least, circle) => (circle.r < least.r ? circle : least));
  const { r } = smallest;
  const centre = {
    x: inside.reduce((sum, { x }) => sum + x, 0) / inside.length,
    y: inside.reduce((sum, { y }) => sum + y, 0) / inside.length,
  };
  const near = tolerance * r;
  let best = { ...centre, margin: marginAt(centre, inside, outside, -Infinity) };
  let bestDistance = 0;
  const accept = (x: number, y: number): boolean => {
    const margin = marginAt({ x, y }, inside, outside, best.margin - near);
    const distance = distanceOf({ x, y }, centre);
    const isBetter =
      margin > best.margin + near ||
      (margin >= best.margin - near && distance < bestDistance - near);
    if (!isBetter) return false;
    best = { x, y, margin };
    bestDistance = distance;
    return true;
  };

  // No place is farther from the border than the middle.
  if (best.margin === r) return best;
  for (let dy = -gridSteps; dy <= gridSteps; dy++) {
    for (let dx = -gridSteps; dx <= gridSteps; dx++) {
      if (dx * dx + dy * dy > gridSteps * gridSteps) continue;
      accept(smallest.x + (dx * r) / gridSteps, smallest.y + (dy * r) / gridSteps);
    }
  }
  let step = r / gridSteps;
  for (let round = 0; round < refinements && step > finestStep * r; round++) {
    let hasMoved = false;
    for (const { x, y } of directions) {
      hasMoved = accept(best.x + x * step, best.y + y * step) || hasMoved;
    }
    if (!hasMoved) step /= 2;
  }
  return best;
}

/** Gives up as soon as the margin is below `enough`. */
function marginAt(
  place: Point,
  inside: readonly Circle[],
  outside: readonly Circle[],
  enough: number,
): number {
  let margin = Infinity;
  for (const circle of inside) {
    margin = Math.min(margin, circle.r - distanceOf(place, circle));
    if (margin < enough) return margin;
  }
  for (const circle of outside) {
    margin = Math.min(margin, distanceOf(place, circle) - circle.r);
    if (margin < enough) return margin;
  }
  return margin;
}
