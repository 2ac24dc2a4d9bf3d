import { isDummy } from './layer-graph';
import type { Chain, LayerGraph, LayerNode, PieceEnd } from './layer-graph';
import { NodeKind } from './records';

/** Two edges whose stretches begin and end this close run side by side. */
const sameCourse = 1;

/** A dummy on a rank where nothing stands, and where its edge comes from and goes to. */
interface Passage {
  readonly dummy: LayerNode;
  readonly from: number;
  readonly to: number;
}

/**
 * Puts the dummies on ranks where nothing stands onto the straight line between their edge's stations, edges on the same
 * course `spread` apart. Adds to `straight` the dummies at which their edges needn't bend.
 */
export function straightenPassages(
  { chains }: LayerGraph,
  spread: number,
  straight: Set<LayerNode>,
): void {
  const byRank = new Map<number, Passage[]>();
  for (const start of chains.flatMap(({ stretches }) => stretches)) {
    const between: LayerNode[] = [];
    for (let { node } = start.other; !node.isStation;) {
      between.push(node);
      const [next] = node.below.ends;
      if (!next) break;
      ({ node } = next.other);
    }
    putOnLine(between, start.x, start.far.x);
    for (const dummy of between) {
      const passages = byRank.get(dummy.rank) ?? [];
      passages.push({ dummy, from: start.x, to: start.far.x });
      byRank.set(dummy.rank, passages);
    }
  }

  for (const passages of byRank.values()) {
    for (const parallel of parallels(passages)) {
      if (parallel.length === 1 || spread === 0) {
        for (const { dummy } of parallel) straight.add(dummy);
        continue;
      }
      parallel.sort((one, other) => one.dummy.place - other.dummy.place);
      for (const [at, { dummy }] of parallel.entries()) {
        dummy.x += (at - (parallel.length - 1) / 2) * spread;
      }
    }
  }
}

function putOnLine(dummies: readonly LayerNode[], from: number, to: number) {
  for (const [at, dummy] of dummies.entries()) {
    dummy.x = from + ((to - from) * (at + 1)) / (dummies.length + 1);
  }
}

function parallels(passages: readonly Passage[]): Passage[][] {
  const sorted = passages.toSorted(
    (one, other) =>
      one.from - other.from || one.to - other.to || one.dummy.index - other.dummy.index,
  );
  const groups: Passage[][] = [];
  for (const passage of sorted) {
    const group = groups.at(-1);
    const first = group?.[0];
    const isParallel =
      first &&
      passage.from - first.from <= sameCourse &&
      Math.abs(passage.to - first.to) <= sameCourse;
    if (isParallel) group.push(passage);
    else groups.push([passage]);
  }
  return groups;
}

/** Lets edges pass straight between the labels on ranks that hold nothing else; adds to `straight`. */
export function straightenPastLabels(
  { ranks, chains }: LayerGraph,
  clearance: number,
  straight: Set<LayerNode>,
): void {
  const labels = ranks.map((rank) =>
    rank.every(isDummy) ? rank.filter(({ kind }) => kind === NodeKind.label) : [],
  );
  for (const chain of chains) {
    for (const [at, dummy] of chain.dummies.entries()) {
      const beside = labels[dummy.rank];
      if (dummy.kind !== NodeKind.dummy || !beside?.length) continue;
      const { run, from, to } = straightRun(chain, at, straight);
      const low = Math.min(from, to) - clearance;
      const high = Math.max(from, to) + clearance;
      if (beside.some(({ x, w }) => x + w / 2 > low && x - w / 2 < high)) continue;
      straight.add(dummy);
      putOnLine(run, from, to);
    }
  }
}

/** The dummy and the straight ones of its edge right above and below it, with the ends between which they lie. */
function straightRun({ dummies, top, bottom }: Chain, at: number, straight: Set<LayerNode>) {
  const isStraight = (place: number) => {
    const dummy = dummies[place];
    return dummy !== undefined && straight.has(dummy);
  };
  let first = at;
  let last = at;
  while (isStraight(first - 1)) first--;
  while (isStraight(last + 1)) last++;
  const xAt = (place: number, end: PieceEnd) => dummies[place]?.x ?? end.x;
  return {
    run: dummies.slice(first, last + 1),
    from: xAt(first - 1, top),
    to: xAt(last + 1, bottom),
  };
}
