import type { InnerGroup, Lane, LaneGraph } from './lane-graph';
import { newRoom, type Room, type Spot, type SpotPlan } from './spots';

/** Groups stand above each other as long as nothing else shares their ranks. */
interface Column {
  /** The region's own spots stand here, too. */
  readonly isOwn: boolean;
  readonly ranks: Set<number>;
  readonly regions: Region[];
  width: number;
}

/** The content of a lane, or of a group in it, in columns side by side. */
export class Region {
  readonly room: Room;
  readonly spots: Spot[] = [];
  readonly inner: Region[] = [];
  width = 0;
  /** Its sides. */
  start = 0;
  end = 0;
  /** Where it wants to stand among others. */
  order = 0;
  /** How far the border of its group lies outside. */
  inset = 0;
  private columns: Column[] = [];
  /** A title may be wider than what stands under it. */
  private titleWidth = 0;

  constructor(group?: InnerGroup) {
    this.room = newRoom(0, group);
  }

  /** Finds the columns, after those of all regions inside. */
  arrange(areRows: boolean): void {
    const { spots, inner, room } = this;
    const ownRanks = new Set(spots.map(({ rank }) => rank));
    this.columns = [{ isOwn: true, ranks: ownRanks, regions: [], width: 0 }];
    for (const region of inner) {
      const { first = 0, last = 0 } = region.room.group ?? {};
      const ranks = Array.from({ length: last - first + 1 }, (_, at) => first + at);
      let column = this.columns.find((tried) => !ranks.some((rank) => tried.ranks.has(rank)));
      if (!column) {
        column = { isOwn: false, ranks: new Set(), regions: [], width: 0 };
        this.columns.push(column);
      }
      column.regions.push(region);
      for (const rank of ranks) column.ranks.add(rank);
    }
    const orderOf = ({ isOwn, regions }: Column) => mean([...(isOwn ? spots : []), ...regions]);
    this.columns.sort((one, other) => orderOf(one) - orderOf(other));
    this.order = mean([...spots, ...inner]);

    this.inset = insetOf(inner);
    if (!room.group) return;
    const { padX, padTop, padBottom, minW } = room.group.box;
    this.inset += areRows ? Math.max(padTop, padBottom) : padX;
    if (!areRows) this.titleWidth = minW - 2 * padX;
  }

  /** Numbers the rooms from left to right and tells them to the spots. */
  numberRooms(next: number): number {
    let sequence = next;
    for (const { isOwn, regions } of this.columns) {
      if (isOwn) this.room.sequence = sequence++;
      for (const region of regions) sequence = region.numberRooms(sequence);
    }
    for (const spot of this.spots) spot.room = this.room;
    return sequence;
  }

  /** Finds the width, given how much the spots of every room need, after those of all regions inside. */
  measure(roomWidths: ReadonlyMap<Room, number>, nodeSep: number): void {
    this.width = 0;
    for (const [at, column] of this.columns.entries()) {
      const own = column.isOwn ? (roomWidths.get(this.room) ?? 0) : 0;
      column.width = column.regions.reduce((most, { width }) => Math.max(most, width), own);
      this.width += this.gapBefore(at, nodeSep) + column.width;
    }
    this.width = Math.max(this.width, this.titleWidth);
  }

  /** Gives the region its place, and all in it. */
  place(start: number, end: number, nodeSep: number): void {
    this.start = start;
    this.end = end;
    const isSingle = this.columns.length === 1;
    let left = isSingle ? start : start + (end - start - this.width) / 2;
    for (const [at, column] of this.columns.entries()) {
      left += this.gapBefore(at, nodeSep);
      const right = isSingle ? end : left + column.width;
      if (column.isOwn) Object.assign(this.room, { start: left, end: right });
      for (const region of column.regions) region.place(left, right, nodeSep);
      left = right;
    }
  }

  private gapBefore(at: number, nodeSep: number): number {
    const [before, column] = [this.columns[at - 1], this.columns[at]];
    return before && column ? nodeSep + insetOf(before.regions) + insetOf(column.regions) : 0;
  }
}

/** The regions of the lanes, in their order, and those of the groups in them, inner ones first. */
interface Regions {
  readonly lanes: readonly { readonly lane: Lane; readonly region: Region }[];
  readonly groups: ReadonlyMap<InnerGroup, Region>;
}

/** Gives every spot a room, so that groups and what doesn't belong to them keep apart. */
export function divideLanes(graph: LaneGraph, plan: SpotPlan): Regions {
  const lanes = graph.lanes.map((lane) => ({ lane, region: new Region() }));
  const groups = new Map(graph.groups.map((group) => [group, new Region(group)]));
  const regionOf = (group: InnerGroup | undefined, lane: number) =>
    (group && groups.get(group)) ?? lanes[lane]?.region;

  for (const [item, spot] of plan.spotOf) regionOf(item.group, item.lane)?.spots.push(spot);
  for (const { link, spots } of plan.chains) {
    for (const spot of spots.filter(({ isPassage }) => isPassage)) {
      const group = groupAt(spot, link.lower.group) ?? groupAt(spot, link.upper.group);
      regionOf(group, spot.lane)?.spots.push(spot);
    }
  }
  for (const [group, region] of groups) {
    region.arrange(graph.areRows);
    regionOf(group.around, group.lane)?.inner.push(region);
  }
  let sequence = 0;
  for (const { region } of lanes) {
    region.arrange(graph.areRows);
    sequence = region.numberRooms(sequence);
  }
  return { lanes, groups };
}

/** The innermost group around an edge's end in which the edge still is at this spot. */
function groupAt({ lane, rank }: Spot, end: InnerGroup | undefined): InnerGroup | undefined {
  let group = end;
  while (group && !(group.lane === lane && group.first <= rank && rank <= group.last)) {
    group = group.around;
  }
  return group;
}

const insetOf = (regions: readonly Region[]) =>
  regions.reduce((most, { inset }) => Math.max(most, inset), 0);

const mean = (placed: readonly { readonly order: number }[]) =>
  placed.reduce((sum, { order }) => sum + order, 0) / Math.max(1, placed.length);
