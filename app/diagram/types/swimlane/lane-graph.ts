import { assignRanks, breakCycles, rankScale } from '../../layout/ranks';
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

/** A group inside a lane that holds something. */
export interface InnerGroup {
  readonly box: CompoundNode;
  /** What lies directly in it. */
  readonly members: readonly CompoundNode[];
  /** The place of its lane among all. */
  readonly lane: number;
  /** The group around it, when that isn't the lane. */
  readonly around: InnerGroup | undefined;
  /** The ranks of its first and its last item. */
  first: number;
  last: number;
}

/** What stands in a lane by itself: vertices, collapsed groups, empty groups. */
export interface LaneItem {
  readonly box: CompoundNode;
  readonly lane: number;
  readonly group: InnerGroup | undefined;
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
  /** The margin of lanes without groups in them. */
  readonly margin: number;
  /** Inner groups stand before those around them. */
  readonly groups: readonly InnerGroup[];
  readonly items: readonly LaneItem[];
  readonly links: readonly LaneLink[];
  readonly straightEdges: readonly StraightEdge[];
  /** With 2, a rank for labels lies between those of items. */
  readonly scale: 1 | 2;
}

/** Sorts nodes, which all lie in lanes, and the edges between them into lanes and ranks. */
export function buildLaneGraph(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  areRows: boolean,
  margin: number,
): LaneGraph {
  const membersOf = new Map<CompoundNode | undefined, CompoundNode[]>();
  for (const box of nodes) {
    const around = nodes[box.parent];
    const siblings = membersOf.get(around);
    if (siblings) siblings.push(box);
    else membersOf.set(around, [box]);
  }

  const groups: InnerGroup[] = [];
  const items = new Map<CompoundNode, LaneItem>();
  const lanes = (membersOf.get(undefined) ?? []).toReversed().map((laneBox, lane): Lane => {
    let widest = margin;
    const sort = (around: CompoundNode, group: InnerGroup | undefined, inset: number) => {
      for (const box of membersOf.get(around) ?? []) {
        const members = membersOf.get(box);
        if (members) {
          const inner = { box, members, lane, around: group, first: Infinity, last: -Infinity };
          sort(box, inner, inset + Math.max(box.padX, box.padTop, box.padBottom));
          groups.push(inner);
        } else {
          if (box.isGroup) sizeEmptyGroup(box);
          const { w, h } = turnedBox(box, areRows);
          items.set(box, { box, lane, group, w, h, rank: 0 });
          widest = Math.max(widest, inset);
        }
      }
    };
    sort(laneBox, undefined, margin);
    return { box: laneBox, margin: widest };
  });

  // What was declared first stands first.
  const ordered = nodes.flatMap((box) => items.get(box) ?? []);
  const joined: JoinedEdge[] = [];
  const straightEdges: StraightEdge[] = [];
  for (const edge of edges) {
    const from = nodes[edge.src];
    const to = nodes[edge.dst];
    if (!from || !to || from === to) continue;
    const tail = items.get(from);
    const head = items.get(to);
    if (tail && head) joined.push({ edge, tail, head });
    else straightEdges.push({ edge, from, to });
  }
  const ranked = rankItems(ordered, joined, areRows);
  for (const { group, rank } of ordered) {
    for (let around = group; around; around = around.around) {
      around.first = Math.min(around.first, rank);
      around.last = Math.max(around.last, rank);
    }
  }
  return { areRows, lanes, margin, groups, items: ordered, straightEdges, ...ranked };
}

interface JoinedEdge {
  readonly edge: CompoundEdge;
  readonly tail: LaneItem;
  readonly head: LaneItem;
}

function sizeEmptyGroup(box: CompoundNode) {
  box.w = Math.max(2 * box.padX, box.minW);
  box.h = box.padTop + box.padBottom;
}

/** Gives the items their ranks. */
function rankItems(
  items: readonly LaneItem[],
  edges: readonly JoinedEdge[],
  areRows: boolean,
): Pick<LaneGraph, 'links' | 'scale'> {
  const places = new Map(items.map((item, place) => [item, place]));
  const lines = edges.map(({ edge: { minlen, labelW, labelH }, tail, head }) =>
    newLayoutEdge(places.get(tail) ?? 0, places.get(head) ?? 0, minlen, labelW, labelH),
  );
  const scale = rankScale(lines);
  const nodes = items.map(({ w, h }) => newLayoutNode(w, h));
  breakCycles(nodes, lines);
  assignRanks(nodes, lines, scale);
  for (const [place, item] of items.entries()) item.rank = nodes[place]?.rank ?? 0;

  const links = edges.map(({ edge, tail, head }, place): LaneLink => {
    const isReversed = lines[place]?.reversed ?? false;
    const [upper, lower] = isReversed ? [head, tail] : [tail, head];
    const { w: labelW, h: labelH } = turnedLabel(edge, areRows);
    return { edge, upper, lower, isReversed, labelW, labelH };
  });
  return { links, scale };
}
