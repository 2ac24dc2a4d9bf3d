import type { LayerNode, NodeSide, PieceEnd } from './layer-graph';

/** What it counts, as a share of a crossing, when an end would have to leave its place so that none is left. */
const moveCost = 0.01;

/**
 * Counts how often edges cross between the ranks in their present order. Ends that meet their node in one place don't
 * cross each other there; neither do those that may still be moved there, though they better stay. The offsets of the ends
 * must not change any more.
 */
export function crossingCounter(ranks: readonly (readonly LayerNode[])[]): () => number {
  let mostPlaces = 0;
  let isMixed = false;
  for (const rank of ranks) {
    let places = 0;
    for (const { above, below } of rank) {
      for (const side of [above, below]) {
        sortIntoPlaces(side);
        if (side.places && side.movable > 0) isMixed = true;
      }
      places += placesOn(above);
    }
    mostPlaces = Math.max(mostPlaces, places);
  }
  const tally = new Tally(mostPlaces);

  const count = (canMove: boolean) => {
    let crossings = 0;
    let upper: readonly LayerNode[] = [];
    for (const lower of ranks) {
      crossings += crossingsBetween(upper, lower, canMove, tally);
      upper = lower;
    }
    return crossings;
  };
  if (!isMixed) return () => count(false);
  return () => (1 - moveCost) * count(true) + moveCost * count(false);
}

function sortIntoPlaces(side: NodeSide) {
  const [first] = side.ends;
  if (!first || side.ends.every((end) => end.offset === first.offset)) return;
  const places: PieceEnd[][] = [];
  let offset = NaN;
  for (const end of side.ends.toSorted((one, other) => one.offset - other.offset)) {
    if (end.offset !== offset) places.push([]);
    offset = end.offset;
    places.at(-1)?.push(end);
    end.place = places.length - 1;
  }
  side.places = places;
}

function crossingsBetween(
  upper: readonly LayerNode[],
  lower: readonly LayerNode[],
  canMove: boolean,
  tally: Tally,
): number {
  let places = 0;
  for (const node of lower) {
    node.arrivalsBefore = places;
    places += placesOn(node.above);
  }
  if (upper.length === 0 || places < 2) return 0;

  tally.clear(places);
  let crossings = 0;
  const pass = (ends: readonly PieceEnd[]) => {
    for (const { other } of ends) {
      const last = canMove && other.role ? placesOn(other.side) - 1 : other.place;
      crossings += tally.countBeyond(other.node.arrivalsBefore + last);
    }
  };
  const note = (ends: readonly PieceEnd[]) => {
    for (const { other } of ends) {
      const first = canMove && other.role ? 0 : other.place;
      tally.add(other.node.arrivalsBefore + first);
    }
  };
  for (const { below } of upper) {
    if (!below.places) {
      pass(below.ends);
      note(below.ends);
      continue;
    }
    const movable = canMove ? below.ends.filter(({ role }) => role) : [];
    pass(movable);
    for (const ends of below.places) {
      const met = movable.length > 0 ? ends.filter(({ role }) => !role) : ends;
      pass(met);
      note(met);
    }
    note(movable);
  }
  return crossings;
}

const placesOn = ({ places }: NodeSide) => places?.length ?? 1;

/** Counts how many of the numbers added so far are greater than another one, in logarithmic time. */
class Tally {
  private readonly sums: Int32Array;
  private size = 0;
  private total = 0;

  constructor(mostNumbers: number) {
    this.sums = new Int32Array(mostNumbers + 1);
  }

  /** Forgets all; the numbers to come lie below `size`. */
  clear(size: number) {
    this.sums.fill(0, 0, size + 1);
    this.size = size;
    this.total = 0;
  }

  add(value: number) {
    this.total++;
    for (let at = value + 1; at <= this.size; at += at & -at) {
      this.sums[at] = (this.sums[at] ?? 0) + 1;
    }
  }

  countBeyond(value: number): number {
    let upTo = 0;
    for (let at = value + 1; at > 0; at -= at & -at) upTo += this.sums[at] ?? 0;
    return this.total - upTo;
  }
}
