import type { LayoutOptions } from '../../layout/records';
import type { Chain, Room, Spot } from './spots';

const orderingSweeps = 8;
const placementSweeps = 4;

/** Orders every rank, room by room, so that edges cross little. */
export function orderSpots(ranks: readonly Spot[][]): void {
  for (const rank of ranks) sortRank(rank, new Map(rank.map((spot, at) => [spot, at])));
  sweep(ranks, orderingSweeps, (rank, neighbours) => {
    const keys = rank.map((spot) => [spot, mean(neighbours(spot), 'order') ?? spot.order] as const);
    sortRank(rank, new Map(keys));
  });
}

function sortRank(rank: Spot[], keys: ReadonlyMap<Spot, number>) {
  const keyOf = (spot: Spot) => keys.get(spot) ?? 0;
  rank.sort(
    (one, other) =>
      one.room.sequence - other.room.sequence ||
      keyOf(one) - keyOf(other) ||
      one.index - other.index,
  );
  for (const [order, spot] of rank.entries()) spot.order = order;
}

/** How wide each room has to be for what stands in it. */
export function roomWidths(
  ranks: readonly Spot[][],
  options: LayoutOptions,
): ReadonlyMap<Room, number> {
  const widths = new Map<Room, number>();
  for (const run of runsOf(ranks).flat()) {
    const room = run[0]?.room;
    if (room) widths.set(room, Math.max(widths.get(room) ?? 0, runWidth(run, options)));
  }
  return widths;
}

/** Places all spots in their rooms, close to what they are joined to in their own lane. */
export function placeSpots(ranks: readonly Spot[][], options: LayoutOptions): void {
  const runs = runsOf(ranks);
  for (const run of runs.flat()) {
    const { start = 0, end = 0 } = run[0]?.room ?? {};
    let at = (start + end - runWidth(run, options)) / 2;
    for (const [place, spot] of run.entries()) {
      at += separation(run[place - 1], spot, options);
      spot.x = at + spot.w / 2;
      at += spot.w;
    }
  }
  sweep(runs, placementSweeps, (rankRuns, neighbours) => {
    for (const run of rankRuns) {
      const wishes = run.map((spot) => {
        const ownLane = neighbours(spot).filter(({ lane }) => lane === spot.lane);
        return mean(ownLane, 'x') ?? spot.x;
      });
      placeRun(run, wishes, options);
    }
  });
}

/** Lets edges run upright through each room that they pass, over or under one of their next stops if that is free. */
export function straightenPassages(
  chains: readonly Chain[],
  ranks: readonly Spot[][],
  options: LayoutOptions,
): void {
  for (const { stops } of chains) {
    for (let first = 1; first < stops.length - 1;) {
      const room = stops[first]?.room;
      let last = first;
      while (last < stops.length - 2 && stops[last + 1]?.room === room) last++;
      const passages = stops.slice(first, last + 1);
      const free = passages.map((spot) => freeInterval(spot, ranks[spot.rank] ?? [], options));
      const low = Math.max(...free.map(([start]) => start));
      const high = Math.min(...free.map(([, end]) => end));
      const wishes = wishesFor(passages, stops[first - 1], stops[last + 1]);
      const x = wishes.find((wish) => wish >= low && wish <= high) ?? wishes[0] ?? low;
      if (low <= high) for (const spot of passages) spot.x = Math.max(low, Math.min(high, x));
      first = last + 1;
    }
  }
}

/** Over or under the next stop; a label that stands alone shares out the way between both. */
function wishesFor(passages: readonly Spot[], over?: Spot, under?: Spot): readonly number[] {
  if (!over || !under) return [];
  const isLabel = passages.length === 1 && passages.some(({ w }) => w > 0);
  return isLabel ? [(over.x + under.x) / 2] : [over.x, under.x];
}

/** Where a spot may stand between its neighbours in its room. */
function freeInterval(
  spot: Spot,
  rank: readonly Spot[],
  options: LayoutOptions,
): readonly [low: number, high: number] {
  const { room, order, w } = spot;
  const [before, after] = [rank[order - 1], rank[order + 1]].map((other) =>
    other?.room === room ? other : undefined,
  );
  const left = before ? before.x + before.w / 2 : room.start;
  const right = after ? after.x - after.w / 2 : room.end;
  return [
    left + separation(before, spot, options) + w / 2,
    right - separation(spot, after, options) - w / 2,
  ];
}

/** Puts the spots of a run where they wish to be, as far as they and the borders leave room. */
function placeRun(run: readonly Spot[], wishes: readonly number[], options: LayoutOptions) {
  const { start = 0, end = 0 } = run[0]?.room ?? {};
  let edge = start;
  for (const [at, spot] of run.entries()) {
    const least = edge + separation(run[at - 1], spot, options) + spot.w / 2;
    spot.x = Math.max(wishes[at] ?? 0, least);
    edge = spot.x + spot.w / 2;
  }
  edge = end;
  for (const [back, spot] of run.toReversed().entries()) {
    const next = run[run.length - back];
    const most = edge - separation(spot, next, options) - spot.w / 2;
    spot.x = Math.min(spot.x, most);
    edge = spot.x - spot.w / 2;
  }
}

/** Walks down and up by turns; each rank follows the one that was walked before it. */
function sweep<Rank>(
  ranks: readonly Rank[],
  times: number,
  step: (rank: Rank, neighbours: (spot: Spot) => readonly Spot[]) => void,
) {
  for (let time = 0; time < times; time++) {
    if (time % 2 === 0) for (const rank of ranks.slice(1)) step(rank, ({ above }) => above);
    else for (const rank of ranks.slice(0, -1).toReversed()) step(rank, ({ below }) => below);
  }
}

/** The spots of each rank, parted by rooms. */
const runsOf = (ranks: readonly Spot[][]): readonly (readonly Spot[])[][] =>
  ranks.map((rank) => {
    const runs: Spot[][] = [];
    for (const spot of rank) {
      const run = runs.at(-1);
      if (run?.[0]?.room === spot.room) run.push(spot);
      else runs.push([spot]);
    }
    return runs;
  });

const runWidth = (run: readonly Spot[], options: LayoutOptions) =>
  run.reduce((sum, spot, at) => sum + separation(run[at - 1], spot, options) + spot.w, 0);

/** The space between neighbours; none at a border. */
function separation(one: Spot | undefined, other: Spot | undefined, options: LayoutOptions) {
  if (!one || !other) return 0;
  return one.isPassage || other.isPassage ? options.edgeSep : options.nodeSep;
}

const mean = (spots: readonly Spot[], place: 'order' | 'x') =>
  spots.length === 0 ? undefined : spots.reduce((sum, spot) => sum + spot[place], 0) / spots.length;
