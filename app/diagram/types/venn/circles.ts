import { findLabelSpot } from './label-spot';
import type { Circle } from './lens';
import type { VennSubset } from './model';
import { pairDistances } from './pair-distances';

const usualSize = 10;
/** A small set is drawn at least this large, as a share of the largest radius. */
const leastRadius = 0.3;
/** Between circles that have nothing in common, as a share of the largest radius. */
const gapShare = 0.15;

/** How three circles come closer until there is room in the middle: that as a share of the largest radius. */
const leastMiddle = 0.12;
const approaches = 40;
const approach = 0.94;

/** More circles than these begin on a grid: a ring would be too large. */
const mostOnRing = 64;
const mostRounds = 300;
/** How often circles may be held against each other in all rounds. */
const mostComparisons = 3_000_000;

type MovableCircle = { -readonly [Key in keyof Circle]: Circle[Key] };

/** How far apart the middles of two circles want to be. */
type Distance = (one: number, other: number) => number;

/** Places a circle for each set, as large as its size, so that circles share about what the unions tell. */
export function layoutVennCircles(subsets: readonly VennSubset[]): readonly Circle[] {
  const sizes = sizesOf(subsets);
  const largest = Math.max(0, ...sizes.values()) || usualSize;
  const unit = Math.sqrt(1 / Math.PI);
  const gap = gapShare * unit;
  const circles = Array.from(sizes, ([id, size]): MovableCircle => ({
    id,
    x: 0,
    y: 0,
    r: Math.max(Math.sqrt(size / largest), leastRadius) * unit,
  }));
  const count = circles.length;
  if (count > mostOnRing) placeOnGrid(circles, 2 * unit + gap);
  else if (count > 3) placeOnRing(ringOrder(circles, subsets), gap);
  const rounds = Math.min(mostRounds, Math.floor(mostComparisons / count ** 2));
  // Thousands of circles stay where they are, and their pairs would fill the memory.
  if (count < 2 || rounds === 0) return circles;

  const told = pairDistances(circles, subsets, [...sizes.values()], largest);
  if (count > 3) {
    for (let round = 0; round < rounds; round++) relax(circles, told, gap);
    return circles;
  }
  const wanted: Distance = (one, other) => {
    const distance = told(one, other);
    const apart = (circles[one]?.r ?? 0) + (circles[other]?.r ?? 0) + gap;
    return Number.isNaN(distance) ? apart : distance;
  };
  const hasMiddle = subsets.some(({ sets }) => new Set(sets).size > 2);
  placeTogether(circles, wanted, hasMiddle ? leastMiddle * unit : undefined);
  return circles;
}

/** By name, in the order in which the names come first. What is no size counts as 0. */
function sizesOf(subsets: readonly VennSubset[]): ReadonlyMap<string, number> {
  const sizes = new Map<string, number>();
  for (const name of subsets.flatMap(({ sets }) => sets)) sizes.set(name, usualSize);
  for (const { sets, size } of subsets) {
    const [name = '', ...more] = sets;
    if (more.length === 0) sizes.set(name, size > 0 && size < Infinity ? size : 0);
  }
  return sizes;
}

/** Two circles side by side, or three as a triangle that shrinks until there is `room` in its middle. */
function placeTogether(
  circles: readonly MovableCircle[],
  wanted: Distance,
  room: number | undefined,
): void {
  const [, second, third] = circles;
  let scale = 1;
  for (let attempt = 0; attempt < approaches; attempt++) {
    const base = scale * wanted(0, 1);
    if (second) second.x = base;
    if (!third) return;
    const [left, right] = [scale * wanted(0, 2), scale * wanted(1, 2)];
    const x = base > 0 ? (base ** 2 + left ** 2 - right ** 2) / (2 * base) : 0;
    third.x = Math.max(-left, Math.min(x, left));
    third.y = Math.sqrt(Math.max(left ** 2 - x ** 2, 0));
    if (room === undefined || findLabelSpot(circles, []).margin > room) return;
    scale *= approach;
  }
}

/** Puts those next to each other that have a union of their own: opposite each other they would meet in the middle of all. */
function ringOrder(
  circles: readonly MovableCircle[],
  subsets: readonly VennSubset[],
): readonly MovableCircle[] {
  const pairs = subsets.filter(({ sets }) => sets.length === 2);
  const left = new Set(circles);
  const order: MovableCircle[] = [];
  while (left.size > 0) {
    const last = order.at(-1)?.id ?? '';
    const others = [...left];
    const next =
      others.find(({ id }) => pairs.some(({ sets }) => sets.includes(last) && sets.includes(id))) ??
      others[0];
    if (!next) break;
    left.delete(next);
    order.push(next);
  }
  return order;
}

function placeOnRing(circles: readonly MovableCircle[], gap: number): void {
  const around = circles.reduce((length, { r }) => length + 2 * r + gap, 0);
  const radius = around / (2 * Math.PI);
  for (const [index, circle] of circles.entries()) {
    const angle = (2 * Math.PI * index) / circles.length - Math.PI / 2;
    circle.x = radius * Math.cos(angle);
    circle.y = radius * Math.sin(angle);
  }
}

function placeOnGrid(circles: readonly MovableCircle[], cell: number): void {
  const columns = Math.ceil(Math.sqrt(circles.length));
  for (const [index, circle] of circles.entries()) {
    circle.x = (index % columns) * cell;
    circle.y = Math.floor(index / columns) * cell;
  }
}

/** Moves every circle to the middle of where the others want it. Those that share nothing only push each other away. */
function relax(circles: readonly MovableCircle[], told: Distance, gap: number): void {
  const moves = circles.map(() => ({ x: 0, y: 0, count: 0 }));
  for (const [a, one] of circles.entries()) {
    for (let b = a + 1; b < circles.length; b++) {
      const other = circles[b];
      const [move, otherMove] = [moves[a], moves[b]];
      if (!other || !move || !otherMove) continue;
      let [dx, dy] = [other.x - one.x, other.y - one.y];
      let distance = Math.sqrt(dx * dx + dy * dy);
      const wanted = told(a, b);
      const apart = one.r + other.r + gap;
      if (Number.isNaN(wanted) && distance >= apart) continue;
      if (distance < 1e-9) [dx, dy, distance] = [Math.cos(a + b), Math.sin(a + b), 1];
      const step = (distance - (Number.isNaN(wanted) ? apart : wanted)) / 2 / distance;
      move.x += dx * step;
      move.y += dy * step;
      otherMove.x -= dx * step;
      otherMove.y -= dy * step;
      move.count++;
      otherMove.count++;
    }
  }
  for (const [index, circle] of circles.entries()) {
    const { x = 0, y = 0, count = 0 } = moves[index] ?? {};
    circle.x += x / Math.max(count, 1);
    circle.y += y / Math.max(count, 1);
  }
}
