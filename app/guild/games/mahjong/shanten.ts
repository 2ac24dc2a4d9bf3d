import type { TileId, TileKind } from '../game-records';
import { suitShapes, type SuitShapes } from './suit-shapes';
import { isOuter, kindCount, kindCounts, tileKind } from './tiles';

type Counts = readonly number[];

const kinds = Array.from({ length: kindCount }, (_, kind): TileKind => kind);
const suits = [0, 1, 2, 3];

/** How many tiles the hand is away from waiting: 0 waits for its last tile, -1 is complete. */
export const shanten = (tiles: readonly TileId[], melds: number): number =>
  shantenOf(kindCounts(tiles), melds);

function shantenOf(counts: Counts, melds: number): number {
  const standard = standardShanten(counts, melds);
  return melds > 0 ? standard : Math.min(standard, specialShanten(counts));
}

/** The same for four sets and a pair alone. */
export function standardShanten(counts: Counts, melds: number): number {
  const [first, ...others] = suits.map((suit) => shapesOf(counts, suit));
  return first ? leastShanten(first, others.reduce(combine), melds) : 8;
}

function shapesOf(counts: Counts, suit: number): SuitShapes {
  let tiles = 0;
  for (let kind = Math.min(9 * suit + 9, kindCount) - 1; kind >= 9 * suit; kind--) {
    tiles = tiles * 8 + (counts[kind] ?? 0);
  }
  return suitShapes(tiles, suit === 3 ? 'honours' : 'suit');
}

/** What two suits can be split into together. */
function combine(one: SuitShapes, other: SuitShapes): SuitShapes {
  const both = Array<number>(other.length).fill(-1);
  for (let at = 0; at < one.length; at++) {
    const partials = one[at] ?? -1;
    if (partials < 0) continue;
    for (let more = 0; more + at < both.length; more++) {
      const added = other[more] ?? -1;
      if (added < 0 || (at % 2 === 1 && more % 2 === 1)) continue;
      both[at + more] = Math.max(both[at + more] ?? -1, partials + added);
    }
  }
  return both;
}

/** The shanten of a hand that consists of two such parts. */
function leastShanten(one: SuitShapes, other: SuitShapes, melds: number): number {
  let least = 8;
  for (let at = 0; at < one.length; at++) {
    const partials = one[at] ?? -1;
    if (partials < 0) continue;
    for (let more = 0; more < other.length; more++) {
      const added = other[more] ?? -1;
      const sets = melds + ((at + more) >> 1);
      if (added < 0 || sets > 4 || (at % 2 === 1 && more % 2 === 1)) continue;
      const missing = 8 - 2 * sets - Math.min(partials + added, 4 - sets) - ((at + more) % 2);
      if (missing < least) least = missing;
    }
  }
  return least;
}

/** Seven pairs, and one tile of each terminal and honour with a second one of any. */
function specialShanten(counts: Counts): number {
  let held = 0;
  let pairs = 0;
  let orphans = 0;
  let orphanPair = 0;
  for (let kind = 0; kind < kindCount; kind++) {
    const count = counts[kind] ?? 0;
    if (count === 0) continue;
    held += 1;
    if (count >= 2) pairs += 1;
    if (!isOuter(kind)) continue;
    orphans += 1;
    if (count >= 2) orphanPair = 1;
  }
  return Math.min(6 - pairs + Math.max(0, 7 - held), 13 - orphans - orphanPair);
}

/** The kinds that bring the hand nearer to its end, by what `isPossible` lets through. */
function helpfulKinds(
  tiles: readonly TileId[],
  melds: number,
  isPossible: (kind: TileKind, held: number) => boolean,
): TileKind[] {
  const counts = kindCounts(tiles);
  const now = shantenOf(counts, melds);
  // A tile changes one suit only: the three others are combined once for all of its kinds.
  const shapes = suits.map((suit) => shapesOf(counts, suit));
  const others = suits.map((suit) => shapes.filter((_, at) => at !== suit).reduce(combine));
  return kinds.filter((kind) => {
    const held = counts[kind] ?? 0;
    if (!isPossible(kind, held)) return false;
    counts[kind] = held + 1;
    const suit = Math.floor(kind / 9);
    const suitNow = shapesOf(counts, suit);
    const isHelpful =
      leastShanten(suitNow, others[suit] ?? suitNow, melds) < now ||
      (melds === 0 && specialShanten(counts) < now);
    counts[kind] = held;
    return isHelpful;
  });
}

/** The kinds that complete a waiting hand, wherever their tiles are; none for any other hand. */
export const waitKinds = (tiles: readonly TileId[], melds: number): readonly TileKind[] =>
  shanten(tiles, melds) === 0 ? helpfulKinds(tiles, melds, (_, held) => held < 4) : [];

/** The kinds that bring the hand nearer to its end, and how many of their tiles nobody has seen yet. */
export function ukeire(
  tiles: readonly TileId[],
  melds: number,
  visible: readonly number[],
): { readonly kinds: readonly TileKind[]; readonly count: number } {
  const held = kindCounts(tiles);
  const unseen = (kind: TileKind) => 4 - (held[kind] ?? 0) - (visible[kind] ?? 0);
  const accepted = helpfulKinds(tiles, melds, (kind) => unseen(kind) > 0);
  return { kinds: accepted, count: accepted.reduce((sum, kind) => sum + unseen(kind), 0) };
}

/** The lowest shanten that discarding one of the tiles leaves. */
export function bestAfterDiscard(tiles: readonly TileId[], melds: number): number {
  const counts = kindCounts(tiles);
  const after = [...new Set(tiles.map(tileKind))].map((kind) =>
    shantenOf(counts.with(kind, (counts[kind] ?? 0) - 1), melds),
  );
  return Math.min(9, ...after);
}
