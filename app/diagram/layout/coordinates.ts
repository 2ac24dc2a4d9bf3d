import { isDummy } from './layer-graph';
import type { LayerGraph, LayerNode, PieceEnd } from './layer-graph';
import { NodeKind } from './records';
import type { LayoutOptions } from './records';

type Ranks = readonly (readonly LayerNode[])[];

/** One of four ways to line nodes up: with their neighbours above or below, beginning at the left or at the right. */
interface Alignment {
  readonly fromAbove: boolean;
  readonly fromLeft: boolean;
}

const alignments: readonly Alignment[] = [
  { fromAbove: true, fromLeft: true },
  { fromAbove: true, fromLeft: false },
  { fromAbove: false, fromLeft: true },
  { fromAbove: false, fromLeft: false },
];

/** A node on its way to a place. Nodes that are to stand above each other form a block that moves as one. */
class Member {
  /** The member that stands for the block. */
  block: Member = this;
  /** The next member of the block. */
  following: Member | undefined;
  /** How far it lies right of its block. */
  shift = 0;
  /** The place of the block that it stands for, and how many neighbours before that have none yet. */
  place = 0;
  waiting = 0;

  constructor(readonly node: LayerNode) {}

  /** Joins a neighbour's block so that the piece that ends here in `end` runs upright. */
  join(neighbour: Member, { offset, other }: PieceEnd) {
    this.block = neighbour.block;
    this.shift = neighbour.shift + other.offset - offset;
    this.following = this.block.following;
    this.block.following = this;
  }
}

/** How near the middle of a node may come to that of its neighbour in the rank, the neighbour's share apart. */
export const roomBeside = ({ w, kind }: LayerNode, { nodeSep, edgeSep }: LayoutOptions): number =>
  (w + (kind === NodeKind.real ? nodeSep : edgeSep)) / 2;

/**
 * Gives every node its x, so that neighbours keep their distance and edges run upright as far as possible. The mean of
 * the middle two of four packings decides. From here on, the ends of every side stand in the order of where they lead.
 */
export function assignCoordinates({ ranks, nodes }: LayerGraph, options: LayoutOptions): void {
  for (const { above, below } of nodes) {
    if (above.ends.length > 1) above.ends.sort(byOtherEnd);
    if (below.ends.length > 1) below.ends.sort(byOtherEnd);
  }
  const crossers = piecesAcrossLongEdges(ranks);
  const packings = alignments.map((alignment) => {
    const members = pack(ranks, alignment, crossers, options);
    const xs = nodes.map(() => 0);
    let left = Infinity;
    let right = -Infinity;
    for (const { node, block, shift } of members) {
      const x = (alignment.fromLeft ? block.place : -block.place) + shift;
      xs[node.index] = x;
      left = Math.min(left, x - node.w / 2);
      right = Math.max(right, x + node.w / 2);
    }
    return { xs, left, right, fromLeft: alignment.fromLeft };
  });

  const narrowest = packings.reduce((one, other) =>
    other.right - other.left < one.right - one.left ? other : one,
  );
  for (const node of nodes) {
    let sum = 0;
    let least = Infinity;
    let most = -Infinity;
    for (const { xs, left, right, fromLeft } of packings) {
      const move = fromLeft ? narrowest.left - left : narrowest.right - right;
      const x = (xs[node.index] ?? 0) + move;
      sum += x;
      least = Math.min(least, x);
      most = Math.max(most, x);
    }
    node.x = (sum - least - most) / 2;
  }
}

export const byOtherEnd = (one: PieceEnd, other: PieceEnd): number =>
  one.other.node.place - other.other.node.place || one.piece - other.piece;

/** The lower ends of pieces that cross a long edge: they must not bend it. */
function piecesAcrossLongEdges(ranks: Ranks): ReadonlySet<PieceEnd> {
  const crossers = new Set<PieceEnd>();
  let upper: readonly LayerNode[] = [];
  for (const rank of ranks) {
    let leftBound = 0;
    let waiting: LayerNode[] = [];
    for (const node of rank) {
      waiting.push(node);
      const inner = innerPiece(node);
      if (!inner && node !== rank.at(-1)) continue;
      const rightBound = inner ? inner.other.node.place : upper.length;
      for (const { above } of waiting) {
        for (const end of above.ends) {
          const { place } = end.other.node;
          if ((place < leftBound || place > rightBound) && !isInner(end)) crossers.add(end);
        }
      }
      waiting = [];
      leftBound = rightBound;
    }
    upper = rank;
  }
  return crossers;
}

const isInner = ({ node, other }: PieceEnd) => isDummy(node) && isDummy(other.node);

const innerPiece = ({ above }: LayerNode) => above.ends.find(isInner);

/** Lines the nodes up and packs the blocks that come of it. */
function pack(
  ranks: Ranks,
  { fromAbove, fromLeft }: Alignment,
  crossers: ReadonlySet<PieceEnd>,
  options: LayoutOptions,
): readonly Member[] {
  const grid = ranks.map((rank) => rank.map((node) => new Member(node)));
  const way = fromAbove ? grid : grid.toReversed();
  for (const [at, rank] of way.entries()) {
    const reference = way[at - 1];
    if (!reference) continue;
    let bound = fromLeft ? -1 : reference.length;
    const joins = (member: Member, end: PieceEnd | undefined) => {
      if (!end || crossers.has(fromAbove ? end : end.other)) return false;
      const { place } = end.other.node;
      const neighbour = reference[place];
      if (!neighbour || (fromLeft ? place <= bound : place >= bound)) return false;
      member.join(neighbour, end);
      bound = place;
      return true;
    };
    for (const member of fromLeft ? rank : rank.toReversed()) {
      const { ends } = fromAbove ? member.node.above : member.node.below;
      const middle = (ends.length - 1) / 2;
      const left = ends[Math.floor(middle)];
      const right = ends[Math.ceil(middle)];
      if (!joins(member, fromLeft ? left : right)) joins(member, fromLeft ? right : left);
    }
  }

  const neighbourOf = ({ node }: Member, side: 1 | -1) =>
    grid[node.rank]?.[node.place + (fromLeft ? side : -side)];
  /** How far the block of `next` has to lie behind that of `member`, its neighbour on the near side. */
  const distance = (member: Member, next: Member) => {
    const room = roomBeside(member.node, options) + roomBeside(next.node, options);
    return room + (fromLeft ? member.shift - next.shift : next.shift - member.shift);
  };
  const members: Member[] = [];
  for (const rank of grid) members.push(...rank);
  packBlocks(members, neighbourOf, distance);
  return members;
}

/** Places every block as near as its neighbours allow, then pulls it back to those behind it. */
function packBlocks(
  members: readonly Member[],
  neighbourOf: (member: Member, side: 1 | -1) => Member | undefined,
  distance: (member: Member, next: Member) => number,
) {
  for (const member of members) if (neighbourOf(member, -1)) member.block.waiting++;
  const sorted = members.filter((member) => member.block === member && member.waiting === 0);
  for (const block of sorted) {
    for (let member: Member | undefined = block; member; member = member.following) {
      const next = neighbourOf(member, 1);
      if (!next) continue;
      next.block.place = Math.max(next.block.place, block.place + distance(member, next));
      if (--next.block.waiting === 0) sorted.push(next.block);
    }
  }
  for (const block of sorted.reverse()) {
    let room = Infinity;
    for (let member: Member | undefined = block; member; member = member.following) {
      const next = neighbourOf(member, 1);
      if (next) room = Math.min(room, next.block.place - distance(member, next));
    }
    if (room < Infinity) block.place = Math.max(block.place, room);
  }
}
