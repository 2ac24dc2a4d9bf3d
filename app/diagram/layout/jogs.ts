import type { PieceEnd } from './layer-graph';

/** Coordinates this close are the same. */
const tolerance = 0.5;
/** Jogs further apart than this have nothing to do with each other. */
const reach = 2;

/** A sideways run of an edge between two of its stations. */
export class Jog {
  /** The level on which it runs, counted from above; -1 when it needs none. */
  track = -1;
  /** How many levels it and the jogs around it take. */
  levels = 0;
  /** Set when it runs much further sideways than down. */
  isWide = false;
  /** Where it comes from and goes to. */
  readonly from: number;
  readonly to: number;
  readonly low: number;
  readonly high: number;

  /** `start` is the upper end of a stretch. */
  constructor(readonly start: PieceEnd) {
    this.from = start.x;
    this.to = start.far.x;
    this.low = Math.min(this.from, this.to);
    this.high = Math.max(this.from, this.to);
  }

  get width(): number {
    return this.high - this.low;
  }
}

export const isUpright = (jog: Jog): boolean => jog.width < tolerance;

export const overlap = (one: Jog, other: Jog): boolean =>
  one.low < other.high - tolerance && other.low < one.high - tolerance;

export const sharesEnd = (one: Jog, other: Jog): boolean =>
  Math.abs(one.from - other.from) <= tolerance || Math.abs(one.to - other.to) <= tolerance;

/** They would run on top of each other on one level. */
export const conflict = (one: Jog, other: Jog): boolean =>
  overlap(one, other) && !sharesEnd(one, other);

const lands = (x: number, { low, high }: Jog) => x >= low - tolerance && x <= high + tolerance;

export const touch = (one: Jog, other: Jog): boolean =>
  overlap(one, other) ||
  lands(one.low, other) ||
  lands(one.high, other) ||
  lands(other.low, one) ||
  lands(other.high, one);

/** How often they cross when one runs on a higher level than the other. */
export const crossingsWhenAbove = (upper: Jog, lower: Jog): number =>
  Number(lands(upper.to, lower)) + Number(lands(lower.from, upper));

/** The pairs that come near each other. */
export function nearPairs(jogs: readonly Jog[]): readonly (readonly [Jog, Jog])[] {
  const sorted = jogs.toSorted((one, other) => one.low - other.low);
  return sorted.flatMap((jog, at) => {
    const pairs: [Jog, Jog][] = [];
    for (let next = at + 1; next < sorted.length; next++) {
      const other = sorted[next];
      if (!other || other.low > jog.high + reach) break;
      pairs.push([jog, other]);
    }
    return pairs;
  });
}
