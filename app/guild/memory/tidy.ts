import { servantHost } from '~/base/servant-door';

import { whenQuiet } from '../brains/background-asks';
import { foldSpaces } from '../words/blanks';
import { robustStats, zScore } from '../words/robust-stats';
import { changeMemories, getMemories } from './memories';
import { capMemories } from './memory-limits';
import { loadMemoryPairs, type RecallPairs } from './memory-pairs';
import { isEpisode, isLive, type Memory } from './memory-record';
import { onSynced } from './recall-sync';
import { sameMemories } from './same-memories';

/** Two memories that tell the same; the surer it is, the sooner they are merged. */
interface Duplicate {
  readonly one: Memory;
  readonly other: Memory;
  readonly strength: number;
}

/** How far the score of a pair has to lie above those of all pairs. */
const leastStandout = 4.4;

function duplicatesAmong(
  memories: readonly Memory[],
  pairs: RecallPairs | null,
): readonly Duplicate[] {
  const told = sameMemories(memories).map(({ one, other, why }) => ({
    one,
    other,
    strength: why === 'same' ? 3 : 2,
  }));
  return [...told, ...meaningTheSame(memories, pairs)];
}

function meaningTheSame(
  memories: readonly Memory[],
  pairs: RecallPairs | null,
): readonly Duplicate[] {
  const rows = new Map(pairs?.ids.map((id, row) => [id, row]));
  const present = memories.flatMap((memory) => {
    const row = rows.get(memory.id);
    return row === undefined ? [] : [{ memory, row }];
  });
  const scores = new Float64Array((present.length * (present.length - 1)) / 2);
  const forEachPair = (visit: (score: number, one: Memory, other: Memory) => void) => {
    for (const [index, one] of present.entries()) {
      const row = pairs?.scores[one.row] ?? [];
      for (let next = index + 1; next < present.length; next++) {
        const other = present[next];
        if (other) visit(row[other.row] ?? NaN, one.memory, other.memory);
      }
    }
  };
  let count = 0;
  forEachPair((score) => (scores[count++] = score));
  const base = robustStats(scores);
  const found: Duplicate[] = [];
  if (!base) return found;
  forEachPair((score, one, other) => {
    if (!(zScore(score, base) >= leastStandout) || one.owner !== other.owner) return;
    // Two people may well be told of in the same words.
    if (one.kind !== 'person' && other.kind !== 'person') {
      found.push({ one, other, strength: 1 + score });
    }
  });
  return found;
}

/** By each memory that tells nothing of its own, the one that stays. */
export function mergesAmong(
  memories: readonly Memory[],
  pairs: RecallPairs | null,
): ReadonlyMap<string, string> {
  const members = memories.filter(
    (memory) => isLive(memory) && !isEpisode(memory) && memory.kind !== 'plan',
  );
  const heard = new Map(members.map((memory) => [memory, memory.seen ?? 1]));
  const keptFor = new Map<Memory, Memory>();
  const keptOf = (memory: Memory): Memory => {
    const kept = keptFor.get(memory);
    return kept ? keptOf(kept) : memory;
  };
  const timesOf = (memory: Memory) => heard.get(memory) ?? 1;
  const lengthOf = ({ text }: Memory) => foldSpaces(text).length;
  for (const { one, other } of duplicatesAmong(members, pairs).toSorted(
    (a, b) => b.strength - a.strength,
  )) {
    const [a, b] = [keptOf(one), keptOf(other)];
    if (a === b) continue;
    const isFirstBetter = timesOf(a) - timesOf(b) || lengthOf(a) - lengthOf(b) || b.at - a.at;
    const [kept, dropped] = isFirstBetter >= 0 ? [a, b] : [b, a];
    keptFor.set(dropped, kept);
    heard.set(kept, timesOf(a) + timesOf(b));
  }
  return new Map(Array.from(keptFor.keys(), (memory) => [memory.id, keptOf(memory).id]));
}

/** Merges what is remembered twice. */
async function tidyMemories(pairs: RecallPairs | null, now: number): Promise<void> {
  const merges = mergesAmong(getMemories(), pairs);
  if (merges.size === 0) return;
  await changeMemories((memories) => {
    for (const [id, into] of merges) {
      const dropped = memories.get(id);
      const kept = memories.get(into);
      if (!dropped || !kept || !isLive(dropped) || !isLive(kept)) continue;
      const seen = (kept.seen ?? 1) + (dropped.seen ?? 1);
      const last = Math.max(kept.last ?? kept.at, dropped.last ?? dropped.at);
      memories.set(into, { ...kept, seen, last }).set(id, { ...dropped, old: now, into });
    }
    return capMemories(memories, now);
  });
}

const tidiedKey = 'vesk-servant-memory-tidied-v1';

/** Tidies the memories once a day, when the desktop shell has just learned of them. */
export function startDailyTidy(): () => void {
  let isTidying = false;
  const tidy = async () => {
    const now = Date.now();
    const today = new Date(now).toDateString();
    // A vault that is still being read has no memories yet.
    if (getMemories().length === 0 || localStorage.getItem(tidiedKey) === today) return;
    // Without an answer, what is plainly the same is merged all the same, and the day isn't done.
    const answer = await loadMemoryPairs().then(
      (pairs) => ({ pairs }),
      () => null,
    );
    await tidyMemories(answer?.pairs ?? null, now);
    if (answer) localStorage.setItem(tidiedKey, today);
  };
  return onSynced(() => {
    if (isTidying || !servantHost()) return;
    isTidying = true;
    whenQuiet(tidy)
      .catch(() => undefined)
      .finally(() => (isTidying = false));
  });
}
