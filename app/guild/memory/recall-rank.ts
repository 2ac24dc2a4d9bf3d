import { overlapWith } from '../words/memory-stems';
import { inZUnits, robustStats, zScore, type RobustStats } from '../words/robust-stats';
import { memoryWeight, type Memory } from './memory-record';

/**
 * How near known texts are to a message, by the texts' ids; empty when nobody could tell. Only scores of one ranking
 * compare.
 */
export type Scores = ReadonlyMap<string, number>;

/** Those of the texts whose ids pass the test. */
export const scoresWhere = (scores: Scores, test: (id: string) => boolean): readonly number[] =>
  [...scores].flatMap(([id, score]) => (test(id) ? [score] : []));

export const isAnchor = (id: string): boolean => id.startsWith('anchor:');

/** How much may come to mind, and how little it needs to be like the message for it. */
interface RecallReach {
  readonly leastScore: number;
  /** Of shared words, where there are no scores. */
  readonly leastOverlap: number;
  readonly ranked: number;
  /** Memories that only share a word with the message. */
  readonly named: number;
  /** Memories that are linked to those which came to mind. */
  readonly linked: number;
}

export const recallReach = {
  /** For whatever the user says. */
  auto: { leastScore: inZUnits(0.03), leastOverlap: 0.34, ranked: 2, named: 1, linked: 1 },
  /** For a question about what was, or a search. */
  recall: { leastScore: inZUnits(0.02), leastOverlap: 0.12, ranked: 5, named: 3, linked: 2 },
} as const satisfies Readonly<Record<string, RecallReach>>;

export type RecallMode = keyof typeof recallReach;

/** Against what a score is judged: those of unrelated facts and of all memories. */
export const recallBase = (scores: Scores): RobustStats | null =>
  robustStats(scoresWhere(scores, (id) => isAnchor(id) || !id.includes(':')));

/** The memories whose cues fit the message clearly better than everyday words do. */
function cueBoosts(scores: Scores): ReadonlyMap<string, number> {
  const boosts = new Map<string, number>();
  const everyday = scoresWhere(scores, (id) => id.startsWith('cuebase:'));
  const stats = robustStats(everyday);
  const [, second] = everyday.toSorted((a, b) => b - a);
  if (!stats || second === undefined) return boosts;
  const bar = second + 0.04;
  for (const [id, score] of scores) {
    if (!id.startsWith('cue:') || score < bar) continue;
    const memoryId = id.slice('cue:'.length, id.lastIndexOf(':'));
    const boost = recallReach.auto.leastScore + (score - bar) / stats.sd;
    boosts.set(memoryId, Math.max(boost, boosts.get(memoryId) ?? -Infinity));
  }
  return boosts;
}

/** How near each memory is to the message; those that are too far from it are missing. */
function nearness(
  memories: readonly Memory[],
  message: string,
  scores: Scores,
  { leastScore, leastOverlap }: RecallReach,
): ReadonlyMap<Memory, number> {
  const base = recallBase(scores);
  const near = new Map<Memory, number>();
  if (!base) {
    const overlap = overlapWith(message);
    for (const memory of memories) {
      const shared = overlap(memory.text);
      if (shared >= leastOverlap) near.set(memory, shared);
    }
    return near;
  }
  const boosts = cueBoosts(scores);
  for (const memory of memories) {
    const score = scores.get(memory.id);
    if (score === undefined) continue;
    const best = Math.max(zScore(score, base), boosts.get(memory.id) ?? -Infinity);
    if (best >= leastScore) near.set(memory, best);
  }
  return near;
}

/** The memories that a message brings to mind, the nearest first. Without scores, shared words decide. */
export function rankMemories(
  memories: readonly Memory[],
  message: string,
  scores: Scores,
  mode: RecallMode,
  now: number,
): readonly Memory[] {
  if (message.trim() === '') return [];
  const share = recallBase(scores) ? 1 : 0.1;
  return Array.from(nearness(memories, message, scores, recallReach[mode]), ([memory, near]) => ({
    memory,
    standing: near + share * memoryWeight(memory, now),
  }))
    .toSorted((a, b) => b.standing - a.standing || b.memory.at - a.memory.at)
    .slice(0, recallReach[mode].ranked)
    .map(({ memory }) => memory);
}
