import { curveLength, gap, type GitLayout, type Lane, type PlacedCommit } from './records';

/** A place on the axis, and across it. */
type Spot = readonly [along: number, across: number];

/** A line, or a curve with its two handles, to the last spot. */
type Step = readonly [to: Spot] | readonly [Spot, Spot, to: Spot];

export interface GitEdge {
  readonly from: Spot;
  readonly steps: readonly Step[];
  readonly kind: 'plain' | 'merge' | 'cherry-pick';
  /** The lane that gives its colour. */
  readonly lane: number;
}

/** The ways from all commits to their children. Those that stay in their lane come last, so that they lie on top. */
export function routeEdges({ commits, lanes }: GitLayout): readonly GitEdge[] {
  const byId = new Map(commits.map((placed) => [placed.commit.id, placed]));
  const hasCommitBetween = commitFinder(commits);
  const across: GitEdge[] = [];
  const straight: GitEdge[] = [];
  for (const child of commits) {
    const { type, parents, id } = child.commit;
    for (const [index, parentId] of parents.entries()) {
      const parent = byId.get(parentId);
      if (!parent || parentId === id) continue;
      const from = spotOf(parent, lanes);
      if (parent.lane === child.lane) {
        straight.push({ from, steps: [[spotOf(child, lanes)]], kind: 'plain', lane: child.lane });
        continue;
      }
      const kind = index === 0 ? 'plain' : type === 'merge' ? 'merge' : 'cherry-pick';
      const steps = stepsAcross(parent, child, kind === 'merge', lanes, hasCommitBetween);
      across.push({ from, steps, kind, lane: kind === 'merge' ? parent.lane : child.lane });
    }
  }
  return [...across, ...straight];
}

const spotOf = ({ at, lane }: PlacedCommit, lanes: readonly Lane[]): Spot => [
  at,
  lanes[lane]?.offset ?? 0,
];

type CommitFinder = (lane: number, from: number, to: number) => boolean;

/** Tells whether a lane has a commit between two places. */
function commitFinder(commits: readonly PlacedCommit[]): CommitFinder {
  const places = new Map<number, number[]>();
  for (const { lane, at } of commits.toSorted((one, other) => one.at - other.at)) {
    const list = places.get(lane);
    if (list) list.push(at);
    else places.set(lane, [at]);
  }
  return (lane, from, to) => {
    const list = places.get(lane) ?? [];
    let low = 0;
    let high = list.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((list[middle] ?? 0) <= from) low = middle + 1;
      else high = middle;
    }
    return (list[low] ?? Infinity) < to;
  };
}

/** Changes the lane half-way along a stretch. */
const curve = ([from, start]: Spot, [to, end]: Spot): Step => {
  const middle = (from + to) / 2;
  return [
    [middle, start],
    [middle, end],
    [to, end],
  ];
};

function stepsAcross(
  parent: PlacedCommit,
  child: PlacedCommit,
  isMerge: boolean,
  lanes: readonly Lane[],
  hasCommitBetween: CommitFinder,
): readonly Step[] {
  const from = spotOf(parent, lanes);
  const to = spotOf(child, lanes);
  const [start, parentLane] = from;
  const [end, childLane] = to;
  if (end <= start) return [curve(from, to)];
  if (!isMerge && !hasCommitBetween(child.lane, start, end)) {
    const turn: Spot = [start + Math.min(curveLength, end - start), childLane];
    return [curve(from, turn), [to]];
  }

  const early = end - child.lead;
  const arrival = parent.lane < child.lane && early > start ? early : end;
  const steps: Step[] = [];
  let track = parentLane;
  let length = Math.min(curveLength, arrival - start);
  if (!isMerge || hasCommitBetween(parent.lane, start, end)) {
    // Beside the child's lane there is always room.
    const { before = 0, after = 0 } = lanes[child.lane] ?? {};
    track = parentLane > childLane ? childLane + after + gap / 2 : childLane - before - gap / 2;
    length = Math.min(curveLength, (arrival - start) / 2);
    steps.push(curve(from, [start + length, track]));
  }
  const bend: Spot = [arrival - length, track];
  steps.push([bend], curve(bend, [arrival, childLane]));
  if (arrival < end) steps.push([to]);
  return steps;
}
