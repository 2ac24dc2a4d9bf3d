/**
 * The tiles of one suit, as a number of nine octal digits: the last one counts the ones, the first the nines.
 * Honours stand in seven digits.
 */
type SuitTiles = number;

/**
 * The most partial sets beside each number of complete sets and of pairs set aside, at `2 * sets + pairs`;
 * -1 where the tiles don't hold so many.
 */
export type SuitShapes = readonly number[];

const most = 4;
const pair = 0o2;
const triplet = 0o3;
const run = 0o111;
const neighbours = 0o11;
const gap = 0o101;

const none: SuitShapes = Array.from({ length: 2 * (most + 1) }, (_, at) => (at === 0 ? 0 : -1));
const known = { suit: new Map<SuitTiles, SuitShapes>(), honours: new Map<SuitTiles, SuitShapes>() };
/** Some hundred games' worth; all hands of one suit would take tens of megabytes. */
const remembered = 150_000;

/**
 * What the tiles of a suit can be split into. A hand is measured by combining its four suits, since no set
 * reaches across them; each suit's tiles are split once and then remembered.
 */
export function suitShapes(tiles: SuitTiles, kind: 'suit' | 'honours'): SuitShapes {
  if (tiles === 0) return none;
  const before = known[kind].get(tiles);
  if (before) return before;

  const lowest = 3 * Math.floor((31 - Math.clz32(tiles & -tiles)) / 3);
  const held = (tiles >> lowest) & 7;
  // None of the tiles of the lowest number is used any more; then every way to use some.
  const best = [...suitShapes(tiles - (held << lowest), kind)];
  const take = (taken: number, sets: number, pairs: number, partials: number) => {
    const rest = suitShapes(tiles - (taken << lowest), kind);
    const shift = 2 * sets + pairs;
    for (let at = 0; at + shift < best.length; at++) {
      const found = rest[at] ?? -1;
      if (found < 0 || (pairs === 1 && at % 2 === 1)) continue;
      best[at + shift] = Math.max(best[at + shift] ?? -1, found + partials);
    }
  };

  if (held >= 3) take(triplet, 1, 0, 0);
  if (held >= 2) {
    take(pair, 0, 1, 0);
    take(pair, 0, 0, 1);
  }
  if (kind === 'suit') {
    const next = (tiles >> (lowest + 3)) & 7;
    const afterNext = (tiles >> (lowest + 6)) & 7;
    if (next > 0) take(neighbours, 0, 0, 1);
    if (afterNext > 0) take(gap, 0, 0, 1);
    if (next > 0 && afterNext > 0) take(run, 1, 0, 0);
  }

  if (known[kind].size >= remembered) known[kind].clear();
  known[kind].set(tiles, best);
  return best;
}
