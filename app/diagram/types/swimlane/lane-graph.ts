import { assignRanks, breakCycles } from '../../layout/ranks';
import {
  newLayoutEdge,
  newLayoutNode,
  type CompoundEdge,
  type CompoundNode,
} from '../../layout/records';
import { turnedBox, turnedLabel } from './columns';

/** A band along the whole drawing. */
export interface Lane {
  readonly box: CompoundNode;
  /** The space between its borders and its content. */
  margin: number;
}

/** What stands in a lane by itself: everything but groups that hold something. */
export interface LaneItem {
  readonly box: CompoundNode;
  /** The place of its lane among all. */
  readonly lane: number;
  readonly w: number;
  readonly h: number;
  rank: number;
}

/** An edge between two items. */
export interface LaneLink {
  readonly edge: CompoundEdge;
  readonly upper: LaneItem;
  readonly lower: LaneItem;
  /** It leads from the lower item to the upper one. */
  readonly isReversed: boolean;
  readonly labelW: number;
  readonly labelH: number;
}

/** A group inside a lane, with what lies directly in it. */
export interface InnerGroup {
  readonly box: CompoundNode;
  readonly members: readonly CompoundNode[];
}

/** An edge that touches a lane, or a group that holds something. */
export interface StraightEdge {
  readonly edge: CompoundEdge;
  readonly from: CompoundNode;
  readonly to: CompoundNode;
}

export interface LaneGraph {
  /** The lanes lie above each other. */
  readonly areRows: boolean;
  readonly lanes: readonly Lane[];
  /** Inner groups stand before those around them. */
  readonly groups: readonly InnerGroup[];
  readonly items: readonly LaneItem[];
  readonly links: readonly LaneLink[];
  readonly straightEdges: readonly StraightEdge[];
  /** With 2, a rank for labels lies between those of items. */
  readonly scale: 1 | 2;
}

/** Sorts nodes and edges into lanes and ranks. */
export function buildLaneGraph(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  areRows: boolean,
  margin: number,
): LaneGraph {
  const lanes = nodes
    .filter(isLane)
    .map((box): Lane => ({ box, margin }))
    .toReversed();
  const laneOf = new Map(lanes.map(({ box }, place) => [box, place]));
  const membersOf = nodes.map((): CompoundNode[] => []);
  for (const box of nodes) membersOf[box.parent]?.push(box);

  const groups: (InnerGroup & { readonly depth: number })[] = [];
  const items = new Map<number, LaneItem>();
  for (const [place, box] of nodes.entries()) {
    if (isLane(box)) continue;
    let depth = 0;
    let insets = 0;
    let group = nodes[box.parent];
    for (; group && !isLane(group); group = nodes[group.parent]) {
      insets += Math.max(group.padX, group.padTop, group.padBottom);
      depth++;
    }
    const members = membersOf[place] ?? [];
    if (members.length > 0) {
      groups.push({ box, members, depth });
      continue;
    }
    if (box.isGroup) sizeEmptyGroup(box);
    const lane = (group && laneOf.get(group)) ?? 0;
    const around = lanes[lane];
    if (around) around.margin = Math.max(around.margin, margin + insets);
    const { w, h } = turnedBox(box, areRows);
    items.set(place, { box, lane, w, h, rank: 0 });
  }
  groups.sort((one, other) => other.depth - one.depth);
  const straightEdges = edges.flatMap((edge): StraightEdge[] => {
    const { src, dst } = edge;
    const from = nodes[src];
    const to = nodes[dst];
    return !from || !to || src === dst || (items.has(src) && items.has(dst))
      ? []
      : [{ edge, from, to }];
  });
  const ranked = rankItems(items, edges, areRows);
  return { areRows, lanes, groups, items: [...items.values()], straightEdges, ...ranked };
}

const isLane = ({ isGroup, parent }: CompoundNode) => isGroup && parent === -1;

function sizeEmptyGroup(box: CompoundNode) {
  box.w = Math.max(2 * box.padX, box.minW);
  box.h = box.padTop + box.padBottom;
}

/** Gives the items their ranks and returns the edges that join them. */
function rankItems(
  items: ReadonlyMap<number, LaneItem>,
  edges: readonly CompoundEdge[],
  areRows: boolean,
): Pick<LaneGraph, 'links' | 'scale'> {
  const all = [...items.values()];
  const places = new Map(all.map((item, place) => [item, place]));
  const joined = edges.flatMap((edge) => {
    const tail = items.get(edge.src);
    const head = items.get(edge.dst);
    if (!tail || !head || tail === head) return [];
    const ends = [places.get(tail) ?? 0, places.get(head) ?? 0] as const;
    return [{ edge, tail, head, line: newLayoutEdge(...ends, edge.minlen) }];
  });
  const lines = joined.map(({ line }) => line);
  const pairs = new Set(
    lines.map(({ tail, head }) => `${Math.min(tail, head)} ${Math.max(tail, head)}`),
  );
  const hasLabels = joined.some(({ edge }) => edge.labelW > 0);
  const scale = hasLabels || pairs.size < lines.length ? 2 : 1;
  const nodes = all.map(({ w, h }) => newLayoutNode(w, h));
  breakCycles(nodes, lines);
  assignRanks(nodes, lines, scale);
  for (const [place, item] of all.entries()) item.rank = nodes[place]?.rank ?? 0;

  const links = joined.map(({ edge, tail, head, line }): LaneLink => {
    const { w: labelW, h: labelH } = turnedLabel(edge, areRows);
    const [upper, lower] = line.reversed ? [head, tail] : [tail, head];
    return { edge, upper, lower, isReversed: line.reversed, labelW, labelH };
  });
  return { links, scale };
}
