import { mostStretch, slope } from '../../layout/rank-spacing';
import type { InnerGroup, LaneGraph, LaneLink } from './lane-graph';
import type { Chain, Spot } from './spots';

/** The room that a rank takes along the lanes. */
export interface RankBand {
  readonly start: number;
  readonly length: number;
  readonly spots: readonly Spot[];
}

const compressed = 1 / 3;
/** Room for a label beside the corners of an edge that bends outside the ranks. */
const cornerRoom = 40;

/**
 * Finds the bands of all ranks, and the end of the lanes. When some edges are `freed` from the ranks, these move together,
 * except where others still need the full gap to bend.
 */
export function rankBands(
  ranks: readonly Spot[][],
  chains: readonly Chain[],
  { scale, groups, lanes, margin, areRows }: LaneGraph,
  rankSep: number,
  header: number,
  freed: ReadonlySet<LaneLink>,
): { readonly bands: readonly RankBand[]; readonly end: number } {
  const fullGap = rankSep / scale;
  const leastGap = freed.size > 0 ? fullGap * compressed : fullGap;
  const gaps = ranks.map(() => leastGap);
  const widen = (from: number, to: number, least: number) => {
    for (let rank = from; rank < to; rank++) {
      gaps[rank] = Math.max(gaps[rank] ?? 0, Math.min(least, fullGap));
    }
  };
  if (freed.size > 0) for (const chain of chains) keepRoom(chain, scale, freed, widen);
  for (const { stops } of chains.filter(({ link }) => !freed.has(link))) {
    for (const [at, next] of stops.slice(1).entries()) {
      const { x, rank } = stops[at] ?? next;
      const least = Math.min(
        mostStretch * fullGap,
        (slope * Math.abs(next.x - x)) / (next.rank - rank),
      );
      for (let gap = rank; gap < next.rank; gap++) gaps[gap] = Math.max(gaps[gap] ?? 0, least);
    }
  }

  const { heads, feet } = groupBorders(groups, areRows, leastGap);
  for (const [rank, gap] of gaps.entries()) {
    gaps[rank] = gap + (feet.get(rank) ?? 0) + (heads.get(rank + 1) ?? 0);
  }

  const outerMargin = lanes.reduce((most, lane) => Math.max(most, lane.margin), 0);
  const marginAt = (border = 0) => Math.max(outerMargin, margin + border);
  let at = header + marginAt(heads.get(0));
  let end = at;
  const bands = ranks.map((rank, place) => {
    const length = rank.reduce((most, { h }) => Math.max(most, h), 0);
    const band = { start: at, length, spots: rank };
    end = at + length;
    at = end + (gaps[place] ?? 0);
    return band;
  });
  return { bands, end: end + marginAt(feet.get(ranks.length - 1)) };
}

/** How far the borders of groups lie outside of their first and their last rank. */
function groupBorders(groups: readonly InnerGroup[], areRows: boolean, leastGap: number) {
  const heads = new Map<number, number>();
  const feet = new Map<number, number>();
  const borders = new Map<InnerGroup, { readonly head: number; readonly foot: number }>();
  for (const group of groups.toReversed()) {
    const { box, around, first, last } = group;
    const { head = 0, foot = 0 } = (around && borders.get(around)) ?? {};
    const side = box.padX + titleOverhang(group, leastGap);
    const border = {
      head: (areRows ? side : box.padTop) + (around?.first === first ? head : 0),
      foot: (areRows ? side : box.padBottom) + (around?.last === last ? foot : 0),
    };
    borders.set(group, border);
    heads.set(first, Math.max(heads.get(first) ?? 0, border.head));
    feet.set(last, Math.max(feet.get(last) ?? 0, border.foot));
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
