import type { InnerGroup, LaneGraph, LaneLink } from './lane-graph';
import type { Chain, Spot } from './spots';

/** The room that a rank takes along the lanes. */
export interface RankBand {
  readonly start: number;
  readonly length: number;
}

const compressed = 1 / 3;
/** Room for a label beside the corners of an edge that bends outside the ranks. */
const cornerRoom = 40;

/**
 * Finds the bands of all ranks. When some edges are `freed` from the ranks, these move together, except where others still
 * need the full gap to bend.
 */
export function rankBands(
  ranks: readonly Spot[][],
  chains: readonly Chain[],
  { scale, groups, areRows }: LaneGraph,
  rankSep: number,
  start: number,
  freed: ReadonlySet<LaneLink>,
): readonly RankBand[] {
  const fullGap = rankSep / scale;
  const leastGap = freed.size > 0 ? fullGap * compressed : fullGap;
  const gaps = ranks.map(() => leastGap);
  const widen = (from: number, to: number, least: number) => {
    for (let rank = from; rank < to; rank++) {
      gaps[rank] = Math.max(gaps[rank] ?? 0, Math.min(least, fullGap));
    }
  };
  if (freed.size > 0) for (const chain of chains) keepRoom(chain, scale, freed, widen);

  const { heads, feet } = groupBorders(groups, areRows, leastGap);
  for (const [rank, gap] of gaps.entries()) {
    gaps[rank] = gap + (feet.get(rank) ?? 0) + (heads.get(rank + 1) ?? 0);
  }

  let at = start;
  return ranks.map((rank, place) => {
    const length = rank.reduce((most, { h }) => Math.max(most, h), 0);
    const band = { start: at, length };
    at += length + (gaps[place] ?? 0);
    return band;
  });
}

/** How far groups reach beyond their first and their last rank. */
function groupBorders(groups: readonly InnerGroup[], areRows: boolean, leastGap: number) {
  const heads = new Map<number, number>();
  const feet = new Map<number, number>();
  for (const group of groups) {
    let head = 0;
    let foot = 0;
    for (let around: InnerGroup | undefined = group; around; around = around.around) {
      const { padX, padTop, padBottom } = around.box;
      const side = areRows ? padX + titleOverhang(around, leastGap) : 0;
      if (around.first === group.first) head += areRows ? side : padTop;
      if (around.last === group.last) foot += areRows ? side : padBottom;
    }
    heads.set(group.first, Math.max(heads.get(group.first) ?? 0, head));
    feet.set(group.last, Math.max(feet.get(group.last) ?? 0, foot));
  }
  return { heads, feet };
}

/** How far a title that runs along the lanes may reach beyond the members on each side. */
function titleOverhang({ box, members, first, last }: InnerGroup, leastGap: number): number {
  const widest = members.reduce((most, { isGroup, w }) => (isGroup ? most : Math.max(most, w)), 0);
  const covered = widest + (last - first) * leastGap;
  return Math.max(0, box.minW - 2 * box.padX - covered) / 2;
}

function keepRoom(
  { link, spots }: Chain,
  scale: number,
  freed: ReadonlySet<LaneLink>,
  widen: (from: number, to: number, least: number) => void,
) {
  const { upper, lower, edge } = link;
  const span = lower.rank - upper.rank;
  if (freed.has(link)) {
    if (link.labelW === 0 || span > scale) return;
    const least = link.labelH + cornerRoom - Math.min(upper.h, lower.h) / 2;
    widen(upper.rank, lower.rank, least / span);
  } else if (spots.length === 2 || span <= scale * Math.max(1, edge.minlen)) {
    widen(upper.rank, lower.rank, Infinity);
  } else {
    for (const [at, spot] of spots.entries()) {
      const next = spots[at + 1];
      const bends = next && (next.lane !== spot.lane || Math.abs(next.x - spot.x) >= 0.5);
      if (bends) widen(spot.rank, spot.rank + 1, Infinity);
    }
  }
}
