import type { LayerNode, NodeSide, PieceEnd } from './layer-graph';

/**
 * Counts how often edges cross between the ranks in their present order. Ends that meet their node in one place don't
 * cross each other there. The offsets of the ends must not change any more.
 */
export function crossingCounter(ranks: readonly (readonly LayerNode[])[]): () => number {
  let mostPlaces = 0;
  for (const rank of ranks) {
    let places = 0;
    for (const { above, below } of rank) {
      sortIntoPlaces(above);
      sortIntoPlaces(below);
      places += placesOn(above);
    }
    mostPlaces = Math.max(mostPlaces, places);
  }
  const tally = new Tally(mostPlaces);

  return () => {
    let crossings = 0;
    let upper: readonly LayerNode[] = [];
    for (const lower of ranks) {
      crossings += crossingsBetween(upper, lower, tally);
      upper = lower;
    }
    return crossings;
  };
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
  for (const { below } of upper) {
    if (!below.places) crossings += crossingsOf(below.ends, tally);
    else for (const ends of below.places) crossings += crossingsOf(ends, tally);
  }
  return crossings;
}

const placesOn = ({ places }: NodeSide) => places?.length ?? 1;

/** How often edges from one place cross those tallied so far; tallies them too. */
function crossingsOf(ends: readonly PieceEnd[], tally: Tally): number {
  let crossings = 0;
  for (const { other } of ends)
    crossings += tally.countBeyond(other.node.arrivalsBefore + other.place);
  for (const { other } of ends) tally.add(other.node.arrivalsBefore + other.place);
  return crossings;
}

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
