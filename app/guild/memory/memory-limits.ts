import { isEpisode, isLive, memoryWeight, type MemoryRecords } from './memory-record';

/** So many letters a memory has at most. */
export const longestMemory = 200;

/** So many are kept for all servants together. Live memories that are no episodes have no limit. */
const mostEpisodes = 150;
const mostOld = 100;

/** Forgets the episodes that matter least and what was superseded longest ago, where there are too many. */
export function capMemories(memories: MemoryRecords, now: number): MemoryRecords {
  const entries = [...memories];
  const standing = ([, record]: (typeof entries)[number]) => memoryWeight(record, now);
  const oldSince = ([, { old, at }]: (typeof entries)[number]) => old ?? at;
  const episodes = entries.filter(([, record]) => isLive(record) && isEpisode(record));
  const superseded = entries.filter(([, record]) => !isLive(record));
  const lost = new Set([
    ...episodes.toSorted((a, b) => standing(a) - standing(b)).slice(0, -mostEpisodes),
    ...superseded.toSorted((a, b) => oldSince(a) - oldSince(b)).slice(0, -mostOld),
  ]);
  return lost.size === 0 ? memories : new Map(entries.filter((entry) => !lost.has(entry)));
}
