import type { LabelLayout } from '../../kit/drawing/label-types';
import { commitRadius, diagonal, gap, type LaneSides, type PlacedCommit } from './records';

/** What a lane of an upright graph takes on both sides, along a stretch of the axis. */
interface Need {
  readonly from: number;
  readonly to: number;
  readonly before: number;
  readonly after: number;
}

const sliceLength = 6;
const leastDistance = 32;
const leastGap = 4;
const lineHalf = 1;
/** Where the names of the branches end. */
const nameEnd = -20;

/**
 * Moves the lanes of an upright graph together until something would cover something else at the same height. Edges may
 * then run right beside a lane.
 */
export function packLanes(
  commits: readonly PlacedCommit[],
  names: readonly LabelLayout[],
  hasTurnedLabels: boolean,
): readonly LaneSides[] {
  const needs = names.map((name): Need[] => {
    const side = name.width / 2 + gap;
    return [{ from: nameEnd - name.height, to: nameEnd, before: side, after: side }];
  });
  for (const placed of commits) needs[placed.lane]?.push(...needsOf(placed, hasTurnedLabels));
  for (const [lane, [from, to]] of linesOf(commits)) {
    needs[lane]?.push({ from, to, before: lineHalf, after: lineHalf });
  }

  const start = needs.flat().reduce((least, { from }) => Math.min(least, from), 0);
  const end = needs.flat().reduce((most, { to }) => Math.max(most, to), 0);
  const sliceAt = (place: number) => Math.floor((place - start) / sliceLength);
  /** How far the lanes so far reach, slice by slice. */
  const reach = new Float64Array(sliceAt(end) + 1).fill(-Infinity);
  const offsets: number[] = [];
  for (const own of needs) {
    let offset = (offsets.at(-1) ?? -leastDistance) + leastDistance;
    for (const { from, to, before } of own) {
      for (let slice = sliceAt(from); slice <= sliceAt(to); slice++) {
        offset = Math.max(offset, (reach[slice] ?? 0) + leastGap + before);
      }
    }
    for (const { from, to, after } of own) {
      for (let slice = sliceAt(from); slice <= sliceAt(to); slice++) {
        reach[slice] = Math.max(reach[slice] ?? 0, offset + after);
      }
    }
    offsets.push(offset);
  }
  return offsets.map((offset) => ({ offset, before: commitRadius, after: commitRadius }));
}

/** From where to where each lane's edges run along it: up to the last commit that comes from there. */
function linesOf(commits: readonly PlacedCommit[]): ReadonlyMap<number, readonly [number, number]> {
  const lines = new Map<number, readonly [number, number]>();
  const laneOf = new Map(commits.map(({ commit, lane }) => [commit.id, lane]));
  for (const { commit, lane, at } of commits) {
    const [first] = lines.get(lane) ?? [at];
    lines.set(lane, [first, at]);
    for (const parent of commit.parents.slice(1)) {
      const from = laneOf.get(parent) ?? lane;
      const [begin] = lines.get(from) ?? [at];
      if (commit.type === 'merge') lines.set(from, [begin, at - gap]);
    }
  }
  return lines;
}

function needsOf({ at, label, tagSide, labelSide }: PlacedCommit, isTurned: boolean): Need[] {
  const mark: Need = { from: at - gap, to: at + gap, before: commitRadius, after: tagSide };
  if (!label) return [mark];
  if (!isTurned) return [{ ...mark, before: labelSide }];
  // A turned label leads away from its lane: each piece of it needs a bit more than the one before.
  const drop = diagonal * label.width;
  const count = Math.ceil(drop / sliceLength);
  const nearest = labelSide - drop;
  const pieces = Array.from({ length: count }, (_, index) => ({
    from: at + index * sliceLength,
    to: at + (index + 1) * sliceLength,
    before: nearest + (index + 1) * sliceLength,
    after: 0,
  }));
  return [mark, ...pieces];
}
