import { byOtherEnd } from './coordinates';
import type { LayerGraph, LayerNode, NodeSide, PieceEnd } from './layer-graph';

/** The distance that ends keep on one side of a node, where there is room. */
export const wantedStep = 16;
/** Below this step, ends of one kind move together. */
const leastStep = 8;
const mostPasses = 6;
/** How far from a corner an edge leaves that leads far to the side. */
const cornerRoom = 40;

interface SpreadEnd {
  readonly end: PieceEnd;
  /** The distance from the end before it. */
  readonly gap: number;
}

/** The ends of a side that may be moved, from left to right, with the distances that suit the side. */
function spreadEnds(side: NodeSide, span: number): readonly SpreadEnd[] {
  const ends = side.ends.filter(({ role }) => role).sort(byOtherEnd);
  const unitRules: readonly ((isTogether: boolean, role: PieceEnd['role']) => number)[] = [
    () => 1,
    (isTogether, role) => (isTogether && role === 'source' ? 0.5 : 1),
    (isTogether) => (isTogether ? 0 : 1),
  ];
  let units: number[] = [];
  let total = 0;
  for (const unitOf of unitRules) {
    units = ends.map(({ role }, at) => (at === 0 ? 0 : unitOf(role === ends[at - 1]?.role, role)));
    total = units.reduce((sum, unit) => sum + unit, 0);
    if (span / total >= leastStep) break;
  }
  const step = total > 0 ? Math.min(wantedStep, span / total) : 0;
  return ends.map((end, at) => ({ end, gap: (units[at] ?? 0) * step }));
}

/** Spreads the ends of edges evenly over the sides of their nodes. */
export function spreadEdgeEnds({ nodes }: LayerGraph): void {
  for (const { above, below, span } of nodes) {
    if (span === 0) continue;
    for (const side of [above, below]) {
      if (side.movable < 2) continue;
      const ends = spreadEnds(side, span);
      let offset = -ends.reduce((sum, { gap }) => sum + gap, 0) / 2;
      for (const { end, gap } of ends) {
        offset += gap;
        end.offset = offset;
      }
    }
  }
}

/** Movable ends between two fixed ones, or between one and the corner. */
interface Run {
  readonly node: LayerNode;
  readonly ends: RunEnd[];
  readonly before: PieceEnd | undefined;
  after: PieceEnd | undefined;
}

interface RunEnd {
  readonly end: PieceEnd;
  /** How far it lies right of the first end of the run. */
  readonly lead: number;
  /** It shares the place of the end before it. */
  readonly isBound: boolean;
}

/** Moves the ends towards where their edges lead; the nodes have their places by now. */
export function refineEdgeEnds({ nodes }: LayerGraph): void {
  const runs: Run[] = [];
  for (const { span, above, below } of nodes) {
    if (span > 0) runs.push(...runsOf(above), ...runsOf(below));
  }
  for (let pass = 0, moved = true; moved && pass < mostPasses; pass++) {
    moved = false;
    for (const run of runs) if (settle(run, pass > 0)) moved = true;
  }
}

function runsOf(side: NodeSide): readonly Run[] {
  const [first] = side.ends;
  const isAlone = side.ends.length === 1;
  if (!first || side.movable === 0 || isAlone) return [];
  const { node } = first;
  const gaps = new Map(spreadEnds(side, node.span).map(({ end, gap }) => [end, gap]));
  let run: Run = { node, ends: [], before: undefined, after: undefined };
  const runs = [run];
  for (const end of side.ends.toSorted(byOtherEnd)) {
    const gap = gaps.get(end);
    if (gap === undefined) {
      run.after = end;
      run = { node, ends: [], before: end, after: undefined };
      runs.push(run);
    } else {
      const previous = run.ends.at(-1);
      const lead = previous ? previous.lead + gap : 0;
      run.ends.push({ end, lead, isBound: previous !== undefined && gap === 0 });
    }
  }
  return runs.filter(({ ends }) => ends.length > 0);
}

/** Ends that follow each other and move as one. */
interface Pool {
  count: number;
  /** The sum of the places that they wish for the first end of the run. */
  wish: number;
}

const meanOf = ({ wish, count }: Pool) => wish / count;

/** What an end wishes, and how it hangs together with the ends before it. */
interface WishedEnd extends Pick<RunEnd, 'lead' | 'isBound'> {
  readonly wish: number;
}

/** The places of ends between two bounds: as near to their wishes as their order and distances allow. */
export function settledPlaces(ends: readonly WishedEnd[], from: number, to: number): number[] {
  const pools: Pool[] = [];
  for (const { wish, lead, isBound } of ends) {
    const pool = { count: 1, wish: wish - lead };
    let mustJoin = isBound;
    for (let last = pools.at(-1); last; last = pools.at(-1)) {
      if (!mustJoin && meanOf(last) <= meanOf(pool)) break;
      pool.count += last.count;
      pool.wish += last.wish;
      pools.pop();
      mustJoin = false;
    }
    pools.push(pool);
  }

  const most = to - (ends.at(-1)?.lead ?? 0);
  const places: number[] = [];
  for (const pool of pools) {
    const place = from > most ? (from + most) / 2 : clamp(meanOf(pool), from, most);
    for (const { lead } of ends.slice(places.length, places.length + pool.count)) {
      places.push(place + lead);
    }
  }
  return places;
}

/** Brings the ends of a run to their places; tells whether one moved. */
function settle({ node, ends, before, after }: Run, aimsUpright: boolean): boolean {
  const half = node.span / 2;
  const places = settledPlaces(
    ends.map(({ end, lead, isBound }) => ({ wish: wishOf(end, aimsUpright), lead, isBound })),
    before ? before.offset + wantedStep : -half,
    after ? after.offset - wantedStep : half,
  );
  let moved = false;
  for (const [at, { end }] of ends.entries()) {
    const offset = clamp(places[at] ?? 0, -half, half);
    if (Math.abs(offset - end.offset) > 0.01) moved = true;
    end.offset = offset;
  }
  return moved;
}

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value));

/** Where an end would like to lie: where its edge runs upright, else where it leans least at both of its nodes. */
function wishOf(end: PieceEnd, aimsUpright: boolean): number {
  const { node, side, far } = end;
  if (side.movable < 2) return 0;
  const half = node.span / 2;
  const target = far.x - node.x;
  if (aimsUpright && Math.abs(target) <= half + 0.5) return clamp(target, -half, half);

  const farSpan = far.role && far.side.movable > 1 ? far.node.span : 0;
  const middle = farSpan > 0 ? far.node.x - node.x : target;
  const low = Math.max(-half, middle - farSpan / 2);
  const high = Math.min(half, middle + farSpan / 2);
  if (low > high + 0.5) {
    const reach = Math.max(0, half - cornerRoom);
    return clamp(target, -reach, reach);
  }
  return clamp((middle * node.span) / (farSpan + node.span), low, high);
}
