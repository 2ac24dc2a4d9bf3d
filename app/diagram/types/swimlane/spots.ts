import type { InnerGroup, LaneGraph, LaneItem, LaneLink } from './lane-graph';

/** From where to where the spots of one lane, or of one group in it, may stand. */
export interface Room {
  readonly group: InnerGroup | undefined;
  /** Rooms with smaller numbers lie further left. */
  sequence: number;
  start: number;
  end: number;
}

export const newRoom = (sequence: number, group?: InnerGroup): Room => ({
  group,
  sequence,
  start: 0,
  end: 0,
});

/** What takes room in one rank of a lane: an item, or an edge that passes. */
export interface Spot {
  readonly lane: number;
  readonly rank: number;
  /** Its size, as in all of the layout: `w` across the lanes and `h` along them. */
  readonly w: number;
  readonly h: number;
  readonly isPassage: boolean;
  /** The spots in the next ranks that edges lead to. */
  readonly above: Spot[];
  readonly below: Spot[];
  /** The order in which spots were made; it decides between equals. */
  readonly index: number;
  /** Its place in its rank. */
  order: number;
  /** Its middle across the lanes. */
  x: number;
  room: Room;
}

/** An edge's way from its upper end to its lower one. */
export interface Chain {
  readonly link: LaneLink;
  readonly spots: readonly Spot[];
  /** The spots in ranks where something stands: only there it may have to bend. */
  readonly stops: readonly Spot[];
  /** The spot that carries its label. */
  readonly label: Spot | undefined;
  /** Where it leaves its upper item and meets its lower one, across the lanes. */
  startX: number;
  endX: number;
}

export interface SpotPlan {
  readonly ranks: readonly Spot[][];
  readonly spotOf: ReadonlyMap<LaneItem, Spot>;
  readonly chains: readonly Chain[];
}

/** Beyond this number of passages, edges run straight over whatever lies between their ends. */
const mostPassages = 20_000;

/** Finds room for all items, and for the edges between them but those that are `freed` from it. */
export function planSpots(graph: LaneGraph, freed: ReadonlySet<LaneLink>): SpotPlan {
  const ranks: Spot[][] = [];
  const rooms = graph.lanes.map((_, lane) => newRoom(lane));
  let count = 0;
  const addSpot = (
    { lane, rank, w, h }: Pick<Spot, 'lane' | 'rank' | 'w' | 'h'>,
    isPassage: boolean,
  ): Spot => {
    const room = rooms[lane] ?? newRoom(lane);
    const links = { above: [], below: [] };
    const spot = { lane, rank, w, h, isPassage, ...links, index: count++, order: 0, x: 0, room };
    (ranks[rank] ??= []).push(spot);
    return spot;
  };
  const spotOf = new Map(graph.items.map((item) => [item, addSpot(item, false)]));

  const spanOf = ({ upper, lower }: LaneLink) => lower.rank - upper.rank;
  const passing = graph.links.filter((link) => !freed.has(link));
  const needed = passing.reduce((sum, link) => sum + spanOf(link) - 1, 0);
  const chains = graph.links.map((link) => {
    const { upper, lower } = link;
    const span = spanOf(link);
    const hasPassages = needed <= mostPassages && !freed.has(link);
    const labelRank = link.labelW > 0 ? labelRankOf(upper.rank, span, graph.scale) : -1;
    const passages = Array.from({ length: hasPassages ? span - 1 : 0 }, (_, at) => {
      const rank = upper.rank + at + 1;
      const lane = Math.round(upper.lane + ((lower.lane - upper.lane) * (at + 1)) / span);
      const { labelW: w, labelH: h } = rank === labelRank ? link : { labelW: 0, labelH: 0 };
      return addSpot({ lane, rank, w, h }, true);
    });
    const ends = [spotOf.get(upper), spotOf.get(lower)];
    const spots = [ends[0], ...passages, ends[1]].filter((spot) => spot !== undefined);
    for (const [at, spot] of spots.entries()) {
      const next = spots[at + 1];
      if (next?.rank !== spot.rank + 1) continue;
      spot.below.push(next);
      next.above.push(spot);
    }
    return { link, spots, label: passages.find(({ rank }) => rank === labelRank) };
  });
  const filled = Array.from(ranks, (rank) => rank ?? []);
  const isFilled = filled.map((rank) => rank.some(({ h }) => h > 0));
  return {
    ranks: filled,
    spotOf,
    chains: chains.map((chain) => {
      const stops = chain.spots.filter(({ rank, isPassage }) => !isPassage || isFilled[rank]);
      return { ...chain, stops, startX: 0, endX: 0 };
    }),
  };
}

/** The middle of the way; where ranks are doubled, one between the ranks of items. */
function labelRankOf(upper: number, span: number, scale: number): number {
  const middle = upper + Math.floor(span / 2);
  return scale === 2 && middle % 2 === 0 ? middle - 1 : middle;
}
