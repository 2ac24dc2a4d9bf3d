import { crossingCounter } from './crossing-counter';
import { sortedByGroup } from './group-order';
import { isDummy } from './layer-graph';
import type { LayerGraph, LayerNode, NodeSide, PieceEnd } from './layer-graph';
import { seededRandom } from './seeded-random';

const mostSweeps = 24;
/** A search ends after this many sweeps without a gain. */
const mostIdleSweeps = 4;
const mostTransposePasses = 8;
/** Graphs with so many nodes, dummies included, are always searched more than once, and polished. */
const smallGraph = 600;
/** Larger ones only when their edges don't cross at every step: nobody follows those in any order. */
const largestPolished = 20_000;
/** The smaller a graph, the more often it is searched; this many nodes are worth it beyond the second time. */
const workForMore = 1200;
const mostAttempts = 6;
const beyondAll = 1e9;

interface RankOrder {
  readonly crossings: number;
  /** The crossings of the order in which the ranks came. */
  readonly declared: number;
}

type Ranks = readonly LayerNode[][];

/** An order that a search found; `inversions` count the nodes that it shows against the order of their declaration. */
interface Finding {
  readonly order: Ranks;
  readonly crossings: number;
  readonly inversions: number;
}

/**
 * Sorts the ranks so that few edges cross. Pinned nodes stay at the ends of their ranks; with the parents of the groups,
 * each group's members stay together.
 */
export function orderRanks(
  { ranks, nodes, fixed }: LayerGraph,
  groupParents?: readonly number[],
): RankOrder {
  if (ranks.every((rank) => rank.length < 2)) return { crossings: 0, declared: 0 };
  const countCrossings = crossingCounter(ranks);
  const declared = countCrossings();
  if (groupParents) {
    const placeOfNode = ({ place }: LayerNode) => place;
    for (const rank of ranks) arrange(rank, sortedByGroup(rank, placeOfNode, groupParents));
  }
  const firstOrder = copyOf(ranks);
  if ((groupParents ? countCrossings() : declared) === 0) return { crossings: 0, declared };

  const free = ranks.filter((rank) => !fixed.has(rank));
  const isWorthMore = (crossings: number) =>
    nodes.length <= smallGraph || (nodes.length <= largestPolished && crossings <= nodes.length);
  const random = seededRandom(nodes.length);
  /** The first two attempts begin with the first order, in turn from above and from below. */
  const search = (attempt: number): Finding => {
    restore(ranks, firstOrder);
    if (attempt > 1) for (const rank of free) shuffle(rank, random, groupParents);
    let order = copyOf(ranks);
    let crossings = countCrossings();
    const keepIfBetter = () => {
      const count = countCrossings();
      if (count >= crossings) return false;
      crossings = count;
      order = copyOf(ranks);
      return true;
    };
    let idle = 0;
    for (let sweep = 0; crossings > 0 && idle < mostIdleSweeps && sweep < mostSweeps; sweep++) {
      sweepRanks(ranks, fixed, (sweep + attempt) % 2 === 0, sweep % 4 > 1, groupParents);
      idle = keepIfBetter() ? 1 : idle + 1;
    }
    restore(ranks, order);
    if (crossings > 0 && isWorthMore(crossings)) {
      transpose(free);
      keepIfBetter();
      restore(ranks, order);
    }
    return { order, crossings, inversions: isWorthMore(crossings) ? inversionsIn(ranks) : 0 };
  };

  let best = search(0);
  const attempts = isWorthMore(best.crossings)
    ? Math.min(mostAttempts, 2 + workForMore / nodes.length)
    : 1;
  for (let attempt = 1; attempt < attempts; attempt++) {
    if (best.crossings === 0 && (attempt > 1 || best.inversions === 0)) break;
    const finding = search(attempt);
    if (isBetter(finding, best)) best = finding;
  }
  restore(ranks, best.order);

  if (best.inversions > 0 && fixed.size === 0 && nodes.every(({ pin }) => pin === 0)) {
    for (const rank of ranks) arrange(rank, rank.toReversed());
    const mirrored = { crossings: countCrossings(), inversions: inversionsIn(ranks) };
    if (mirrored.crossings <= best.crossings && mirrored.inversions < best.inversions) {
      return { crossings: mirrored.crossings, declared };
    }
    restore(ranks, best.order);
  }
  return { crossings: best.crossings, declared };
}

const isBetter = (one: Finding, other: Finding) =>
  one.crossings < other.crossings ||
  (one.crossings === other.crossings && one.inversions < other.inversions);

const copyOf = (ranks: Ranks): Ranks => ranks.map((rank) => [...rank]);

function restore(ranks: Ranks, order: Ranks) {
  for (const [at, rank] of ranks.entries()) arrange(rank, order[at] ?? rank);
}

function arrange(rank: LayerNode[], order: readonly LayerNode[]) {
  for (const [place, node] of order.entries()) {
    rank[place] = node;
    node.place = place;
  }
}

/** Brings a rank into any order that its pins and groups allow. */
function shuffle(
  rank: LayerNode[],
  random: () => number,
  groupParents: readonly number[] | undefined,
) {
  for (const node of rank) node.wish = node.pin * beyondAll + random();
  const wishOf = ({ wish }: LayerNode) => wish;
  const order = groupParents
    ? sortedByGroup(rank, wishOf, groupParents)
    : rank.toSorted((one, other) => one.wish - other.wish);
  arrange(rank, order);
}

/** Sorts every rank by the mean place of its neighbours in the rank before it on the way. */
function sweepRanks(
  ranks: Ranks,
  fixed: ReadonlySet<LayerNode[]>,
  isDownward: boolean,
  lastFirst: boolean,
  groupParents: readonly number[] | undefined,
) {
  const sideOf = ({ above, below }: LayerNode) => (isDownward ? above : below);
  const way = isDownward ? ranks : ranks.toReversed();
  for (const [at, rank] of way.entries()) {
    const reference = way[at - 1];
    if (!reference || fixed.has(rank)) continue;
    if (groupParents) {
      const stretch = reference.length / rank.length;
      const wishOf = (node: LayerNode) => wishFrom(node, sideOf(node)) ?? node.place * stretch;
      arrange(rank, sortedByGroup(rank, wishOf, groupParents));
    } else {
      sortByWishes(rank, sideOf, lastFirst);
    }
  }
}

/** Nodes without a wish keep their places; of equal wishes the first comes first, or the last with `lastFirst`. */
function sortByWishes(
  rank: LayerNode[],
  sideOf: (node: LayerNode) => NodeSide,
  lastFirst: boolean,
) {
  const movers: LayerNode[] = [];
  for (const node of rank) {
    const wish = wishFrom(node, sideOf(node));
    if (wish === undefined) continue;
    node.wish = wish;
    movers.push(node);
  }
  const places = movers.length < rank.length ? movers.map(({ place }) => place) : undefined;
  if (lastFirst) movers.reverse();
  movers.sort((one, other) => one.wish - other.wish);
  for (const [at, node] of movers.entries()) {
    node.place = places?.[at] ?? at;
    rank[node.place] = node;
  }
}

function wishFrom({ pin }: LayerNode, { ends }: NodeSide): number | undefined {
  if (pin !== 0) return pin * beyondAll;
  if (ends.length === 0) return undefined;
  let sum = 0;
  for (const { other } of ends) sum += placeOf(other);
  return sum / ends.length;
}

/** Where an end meets its rank, in nodes from the left. */
const placeOf = ({ node, offset }: PieceEnd) =>
  node.w > 0 ? node.place + offset / node.w : node.place;

/** Swaps neighbours as long as that saves crossings. */
function transpose(ranks: Ranks) {
  for (let pass = 0, swapped = true; swapped && pass < mostTransposePasses; pass++) {
    swapped = false;
    for (const rank of ranks) {
      for (let place = 0; place + 1 < rank.length; place++) {
        const left = rank[place];
        const right = rank[place + 1];
        if (!left || !right || left.pin !== right.pin || left.group !== right.group) continue;
        const saved = savedBySwap(left.above, right.above) + savedBySwap(left.below, right.below);
        if (saved <= 0) continue;
        rank[place] = right;
        rank[place + 1] = left;
        right.place = place;
        left.place = place + 1;
        swapped = true;
      }
    }
  }
}

function savedBySwap(left: NodeSide, right: NodeSide): number {
  let saved = 0;
  for (const { other: leftEnd } of left.ends) {
    const leftPlace = placeOf(leftEnd);
    for (const { other: rightEnd } of right.ends) saved += Math.sign(leftPlace - placeOf(rightEnd));
  }
  return saved;
}

/** How many pairs of nodes stand against the order in which they were declared. */
function inversionsIn(ranks: Ranks): number {
  let inversions = 0;
  for (const rank of ranks) {
    const declared = rank.filter((node) => !isDummy(node));
    for (const [at, node] of declared.entries()) {
      for (let left = 0; left < at; left++) {
        if ((declared[left]?.index ?? 0) > node.index) inversions++;
      }
    }
  }
  return inversions;
}
