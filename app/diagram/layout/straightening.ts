import { roomBeside } from './coordinates';
import type { LayerGraph, LayerNode, PieceEnd } from './layer-graph';
import { NodeKind } from './records';
import type { LayoutOptions } from './records';

type Ranks = LayerGraph['ranks'];

/** A piece that leans less than this is made upright. */
const mostSnap = 24;
/** Nodes are moved no further than this for it, dummies alone are. */
const mostNodeSnap = 12;
const upright = 0.01;
/** So far from the middle of its side, an end still seems to meet it there. */
const mostNudge = 6;

/** Where a dummy may stand; nowhere when `low` is greater than `high`. */
interface Interval {
  readonly low: number;
  readonly high: number;
}

const neighbourOf = (ranks: Ranks, { rank, place }: LayerNode, side: number) =>
  ranks[rank]?.[place + side];

/** Stands long edges upright over one of their ends, where there is room. */
export function straightenChains({ ranks, chains }: LayerGraph, options: LayoutOptions): void {
  const long = chains.flatMap(({ top, bottom, stretches: [, ...inner] }) => {
    const stops = inner.map(({ node }) => node);
    const [first] = stops;
    return first ? [{ top, bottom, stops, first }] : [];
  });
  long.sort(({ first: one }, { first: other }) => one.rank - other.rank || one.place - other.place);

  for (const { top, bottom, stops, first } of long) {
    const free = stops.map((stop) => freeInterval(ranks, stop, options));
    const shared = {
      low: Math.max(...free.map(({ low }) => low)),
      high: Math.min(...free.map(({ high }) => high)),
    };
    const together = uprightX(top, bottom, first.x, shared);
    for (const [at, stop] of stops.entries()) {
      if (together !== undefined) {
        stop.x = together;
        continue;
      }
      const [above] = stop.above.ends;
      const [below] = stop.below.ends;
      const interval = free[at];
      if (above && below && interval) {
        stop.x = uprightX(above.far, below.far, stop.x, interval) ?? stop.x;
      }
    }
  }
}

function freeInterval(ranks: Ranks, dummy: LayerNode, options: LayoutOptions): Interval {
  const { nodeSep, edgeSep } = options;
  const clearance = ({ kind, w }: LayerNode) => {
    const sides = (w + dummy.w) / 2;
    if (kind === NodeKind.real) return sides + (nodeSep + edgeSep) / 2;
    return sides + (kind === dummy.kind ? edgeSep : edgeSep / 2);
  };
  const left = neighbourOf(ranks, dummy, -1);
  const right = neighbourOf(ranks, dummy, 1);
  return {
    low: left ? left.x + clearance(left) : -Infinity,
    high: right ? right.x - clearance(right) : Infinity,
  };
}

/**
 * The x of one of the two ends: of the one whose side fewer edges share, then of the nearer one, unless only the other
 * lies in the interval.
 */
function uprightX(top: PieceEnd, bottom: PieceEnd, x: number, { low, high }: Interval) {
  if (low > high) return undefined;
  const sharers = ({ node, side }: PieceEnd) => (node.kind === NodeKind.real ? side.movable : 0);
  const distance = (end: PieceEnd) => Math.abs(end.x - x);
  const prefersBottom = sharers(bottom) - sharers(top) || distance(bottom) - distance(top);
  const [wanted, other] = prefersBottom < 0 ? [bottom.x, top.x] : [top.x, bottom.x];
  const fits = (place: number) => place >= low && place <= high;
  if (!fits(wanted) && fits(other)) return other;
  return Math.max(low, Math.min(high, wanted));
}

/** Makes edges upright that lean only a little, by moving what stands upright at one of their ends. */
export function snapVertical({ ranks, nodes, chains }: LayerGraph, options: LayoutOptions): void {
  const pillars = new Pillars(nodes);
  const mayMove = (pillar: Pillar, distance: number) => {
    if (Math.abs(distance) > mostNodeSnap && !pillar.isOfDummies) return false;
    return pillar.nodes.every((node) => {
      const next = neighbourOf(ranks, node, Math.sign(distance));
      if (!next || pillars.of(next) === pillar) return true;
      const room = Math.abs(next.x - node.x) - Math.abs(distance);
      return room >= roomBeside(node, options) + roomBeside(next, options) - upright;
    });
  };

  const leaning: { readonly end: PieceEnd; readonly lean: number }[] = [];
  for (const end of chains.flatMap(({ stretches }) => stretches)) {
    const lean = Math.abs(end.far.x - end.x);
    if (lean < upright) pillars.join(end.node, end.far.node);
    else if (lean <= mostSnap) leaning.push({ end, lean });
  }
  leaning.sort((one, other) => one.lean - other.lean);
  for (const { end } of leaning) {
    const upper = pillars.of(end.node);
    const lower = pillars.of(end.far.node);
    const lean = end.far.x - end.x;
    if (!upper || !lower || upper === lower || Math.abs(lean) > mostSnap) continue;
    if (Math.abs(lean) >= upright) {
      const moves = [
        { pillar: upper, distance: lean },
        { pillar: lower, distance: -lean },
      ];
      if (lower.nodes.length < upper.nodes.length) moves.reverse();
      const move = moves.find(({ pillar, distance }) => mayMove(pillar, distance));
      if (!move) continue;
      for (const node of move.pillar.nodes) node.x += move.distance;
    }
    pillars.join(end.node, end.far.node);
  }
}

/** Moves ends that have a side to themselves a little from its middle, where that makes their edge upright. */
export function nudgeLoneEnds({ chains }: LayerGraph): void {
  for (const { top, bottom, dummies } of chains) {
    const mayMove = ({ node, side, role }: PieceEnd, x: number) =>
      role !== undefined &&
      side.ends.length === 1 &&
      Math.abs(x - node.x) <= Math.min(mostNudge, node.span / 2) &&
      dummies.every((dummy) => Math.abs(x - dummy.x) <= mostNudge);
    const [moved, x] = mayMove(bottom, top.x) ? [bottom, top.x] : [top, bottom.x];
    if (!mayMove(moved, x)) continue;
    moved.offset = x - moved.node.x;
    for (const dummy of dummies) dummy.x = x;
  }
}

/** Nodes that upright edges join, so that they can only move together. */
interface Pillar {
  readonly nodes: LayerNode[];
  isOfDummies: boolean;
}

class Pillars {
  private readonly byNode: Map<LayerNode, Pillar>;

  constructor(nodes: readonly LayerNode[]) {
    this.byNode = new Map(
      nodes.map((node) => [node, { nodes: [node], isOfDummies: node.kind === NodeKind.dummy }]),
    );
  }

  of(node: LayerNode): Pillar | undefined {
    return this.byNode.get(node);
  }

  join(one: LayerNode, other: LayerNode) {
    const pillar = this.of(one);
    const second = this.of(other);
    if (!pillar || !second || pillar === second) return;
    const [small, large] =
      pillar.nodes.length < second.nodes.length ? [pillar, second] : [second, pillar];
    large.isOfDummies &&= small.isOfDummies;
    for (const node of small.nodes) {
      large.nodes.push(node);
      this.byNode.set(node, large);
    }
  }
}

/** Puts the ports of the first and the last rank right over and under what they join, if none gets in another's way. */
export function alignPortNodes({ ranks }: LayerGraph): void {
  alignRank(ranks[0] ?? [], NodeKind.topPort);
  alignRank(ranks.at(-1) ?? [], NodeKind.bottomPort);
}

function alignRank(rank: readonly LayerNode[], kind: NodeKind) {
  const targets: number[] = [];
  for (const node of rank) {
    const { ends } = kind === NodeKind.topPort ? node.below : node.above;
    const [end] = ends;
    if (node.kind !== kind || !end || ends.length > 1) return;
    const { x } = end.far;
    if (x < (targets.at(-1) ?? -Infinity) + 1) return;
    targets.push(x);
  }
  for (const [at, x] of targets.entries()) {
    const node = rank[at];
    if (node) node.x = x;
  }
}
