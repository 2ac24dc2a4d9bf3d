import type { Point } from '../../layout/route-points';

const mostSteps = 48;
const precision = 1e-12;

/** A set; the largest one has an area of 1. */
export interface Circle extends Point {
  readonly id: string;
  readonly r: number;
}

/** `Math.hypot` takes many times as long, and diagrams of thousands of sets ask millions of times. */
export const distanceOf = (one: Point, other: Point): number =>
  Math.sqrt((one.x - other.x) ** 2 + (one.y - other.y) ** 2);

/** The area that two circles have in common whose middles are `distance` apart. */
export function lensArea(r1: number, r2: number, distance: number): number {
  if (distance >= r1 + r2) return 0;
  if (distance <= Math.abs(r1 - r2)) return Math.PI * Math.min(r1, r2) ** 2;
  /** The part of a circle's own area behind the line through both crossings, with the triangle before it. */
  const sector = (own: number, other: number) => {
    const cosine = (distance ** 2 + own ** 2 - other ** 2) / (2 * distance * own);
    return own ** 2 * Math.acos(Math.max(-1, Math.min(cosine, 1)));
  };
  return sector(r1, r2) + sector(r2, r1) - Math.sqrt(Math.max(triangles(r1, r2, distance), 0)) / 2;
}

/** How far apart two circles stand that have this area in common. */
export function distanceForOverlap(r1: number, r2: number, area: number): number {
  let far = r1 + r2;
  let near = Math.abs(r1 - r2);
  if (!(area > 0)) return far;
  if (area >= Math.PI * Math.min(r1, r2) ** 2) return near;
  let distance = (near + far) / 2;
  for (let step = 0; step < mostSteps && far - near > precision; step++) {
    const excess = lensArea(r1, r2, distance) - area;
    if (excess > 0) near = distance;
    else far = distance;
    // Moved apart by a little, the circles lose that times the length of the line between their crossings.
    const chord = Math.sqrt(Math.max(triangles(r1, r2, distance), 0)) / distance;
    const next = distance + excess / chord;
    if (Math.abs(next - distance) < precision) return distance;
    distance = next > near && next < far ? next : (near + far) / 2;
  }
  return distance;
}

/** 16 times the square of the area of a triangle with these sides. */
const triangles = (a: number, b: number, c: number) =>
  (a + b - c) * (a - b + c) * (b - a + c) * (a + b + c);
