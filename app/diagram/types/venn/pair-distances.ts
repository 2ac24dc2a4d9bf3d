import { distanceForOverlap, type Circle } from './lens';
import type { VennSubset } from './model';

/** What two sets share when only a union of more sets says that they do, as a part of the smaller one. */
const impliedOverlap = 0.25;

/** A number for each two of so many circles, whichever comes first. */
class PairTable {
  private readonly values: Float64Array;

  constructor(private readonly count: number) {
    this.values = new Float64Array(count * count).fill(NaN);
  }

  /** NaN where nothing was set. */
  get(one: number, other: number): number {
    return this.values[this.placeOf(one, other)] ?? NaN;
  }

  set(one: number, other: number, value: number): void {
    this.values[this.placeOf(one, other)] = value;
  }

  private placeOf(one: number, other: number): number {
    return Math.min(one, other) * this.count + Math.max(one, other);
  }
}

/**
 * How far apart the middles of each two circles should be, so that they share what the unions tell; NaN for those that share
 * nothing. `sizes` are those that the author gave the circles; `largest` is drawn with an area of 1.
 */
export function pairDistances(
  circles: readonly Circle[],
  subsets: readonly VennSubset[],
  sizes: readonly number[],
  largest: number,
): (one: number, other: number) => number {
  const places = new Map(circles.map(({ id }, place) => [id, place]));
  const table = new PairTable(circles.length);
  // Many sets are as large as the one before.
  let last = { r1: 0, r2: 0, area: 0, distance: 0 };
  const tell = (one: number, other: number, area: number) => {
    const [r1, r2] = [circles[one]?.r ?? 0, circles[other]?.r ?? 0];
    if (r1 !== last.r1 || r2 !== last.r2 || area !== last.area) {
      last = { r1, r2, area, distance: distanceForOverlap(r1, r2, area / largest) };
    }
    table.set(one, other, last.distance);
  };
  const unions = subsets
    .map(({ sets, size }) => ({
      size,
      members: [...new Set(sets)].map((name) => places.get(name) ?? 0),
    }))
    .filter(({ members }) => members.length > 1);
  for (const { size, members } of unions) {
    const [one = 0, other = 0, ...more] = members;
    if (more.length === 0) tell(one, other, size);
  }
  for (const { members } of unions) {
    for (const [index, one] of members.entries()) {
      for (const other of members.slice(index + 1)) {
        if (!Number.isNaN(table.get(one, other))) continue;
        tell(one, other, impliedOverlap * Math.min(sizes[one] ?? 0, sizes[other] ?? 0));
      }
    }
  }
  return (one, other) => table.get(one, other);
}
