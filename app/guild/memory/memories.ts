import { hour } from '~/base/durations';
import { timeId } from '~/base/ids';
import { updateOrTakeBack, vaultJsonStore } from '~/vault/files/json-file';
import type { VaultSession } from '~/vault/session';

import { lastResult } from '../last-result';
import { foldSpaces } from '../words/blanks';
import { bigramSimilarity } from '../words/likeness';
import { differentFacts } from '../words/memory-stems';
import { capMemories, longestMemory } from './memory-limits';
import {
  isEpisode,
  isLive,
  isVisibleTo,
  readMemories,
  type Memory,
  type MemoryRecord,
  type MemoryRecords,
} from './memory-record';

interface MemoryFile {
  readonly version: 1;
  readonly memories: MemoryRecords;
}

/** What all servants remember of the user. It travels with the vault. */
const memoryFile = vaultJsonStore<MemoryFile>(
  '.vesk/data/servant-memory.json',
  (json) => ({ version: 1, memories: readMemories(json) }),
  { version: 1, memories: new Map() },
);

const listIn = lastResult(({ memories }: MemoryFile): readonly Memory[] =>
  Array.from(memories, ([id, record]) => ({ ...record, id })).toSorted((a, b) => a.at - b.at),
);

/** All memories, the oldest first. */
export const getMemories = (): readonly Memory[] => listIn(memoryFile.store.get());
export const useMemories = (): readonly Memory[] => memoryFile.store.use(listIn);
export const subscribeMemories = memoryFile.store.subscribe;

/** Those that a servant may use. */
export const memoriesOf = (servantId: string): readonly Memory[] =>
  getMemories().filter((memory) => isVisibleTo(memory, servantId));

/**
 * The one way to change memories: a copy of them. May run twice, so ids and times are made outside it. With a
 * session it fails once that was left.
 */
export const changeMemories = (
  change: (memories: Map<string, MemoryRecord>) => MemoryRecords | void,
  session?: VaultSession,
) =>
  updateOrTakeBack(
    memoryFile,
    (file): MemoryFile => {
      const memories = new Map(file.memories);
      return { version: 1, memories: change(memories) ?? memories };
    },
    session,
  );

const cleanText = (text: string) => foldSpaces(text).slice(0, longestMemory);

export async function addMemory(written: string, owner?: string): Promise<void> {
  const text = cleanText(written);
  if (text === '') return;
  const id = timeId('mem');
  const record = { text, at: Date.now(), owner };
  await changeMemories((memories) => void memories.set(id, record));
}

/** What rested on the old text goes with it. Without a text the memory is forgotten. */
export async function editMemory(id: string, written: string): Promise<void> {
  const text = cleanText(written);
  if (text === '') return forgetMemory(id);
  await changeMemories((memories) => {
    const record = memories.get(id);
    if (!record) return;
    memories.set(id, { ...record, text, quote: undefined, felt: undefined, cues: undefined });
  });
}

export const forgetMemory = (id: string): Promise<void> =>
  changeMemories((memories) => void memories.delete(id));

/** Notes that memories were brought up, at most every six hours. */
export async function markMemoriesUsed(ids: readonly string[], now: number): Promise<void> {
  const isDue = (record: MemoryRecord | undefined): record is MemoryRecord =>
    record !== undefined && isLive(record) && now - (record.used ?? 0) >= 6 * hour;
  const known = memoryFile.store.get().memories;
  if (!ids.some((id) => isDue(known.get(id)))) return;
  await changeMemories((memories) => {
    for (const id of ids) {
      const record = memories.get(id);
      if (isDue(record)) memories.set(id, { ...record, used: now });
    }
  });
}

/** By memory, the words that should bring it to mind. */
type MemoryCues = ReadonlyMap<string, readonly string[]>;

export async function setMemoryCues(found: MemoryCues, session: VaultSession): Promise<void> {
  if (found.size === 0) return;
  await changeMemories((memories) => {
    for (const [id, cues] of found) {
      const record = memories.get(id);
      if (record && isLive(record) && cues.length > 0) memories.set(id, { ...record, cues });
    }
  }, session);
}

/** What a conversation does to the memories. */
export interface MemoryPlan {
  readonly add: readonly MemoryRecord[];
  /** By memory, when something newer took its place. */
  readonly patch: ReadonlyMap<string, { readonly old: number }>;
  readonly forget: readonly string[];
  /** Memories that were heard again. */
  readonly seen: readonly string[];
  readonly cues: MemoryCues;
}

/**
 * Writes a plan into the vault in which the conversation was, and fails once that was left. Returns the texts
 * that are new, without episodes.
 */
export async function applyMemoryPlan(
  plan: MemoryPlan,
  owner: string | undefined,
  session: VaultSession,
): Promise<readonly string[]> {
  const { add, patch, forget, seen, cues } = plan;
  const isEmpty = add.length + forget.length + seen.length + patch.size + cues.size === 0;
  if (isEmpty) return [];
  const now = Date.now();
  const ids = add.map(() => timeId('mem'));
  let added: readonly string[] = [];
  await changeMemories((memories) => {
    for (const id of forget) memories.delete(id);
    for (const [id, { old }] of patch) {
      const record = memories.get(id);
      if (record) memories.set(id, { ...record, old });
    }
    for (const id of seen) hearAgain(memories, id, add[0]?.at ?? now);
    for (const [id, found] of cues) giveCues(memories, id, found);
    added = add.flatMap((record, index) => {
      const isKnown = !isEpisode(record) && mergeIntoKnown(memories, record, owner);
      if (isKnown) return [];
      const text = cleanText(record.text);
      // Records of one plan never share a time.
      const own = owner === undefined ? {} : { owner };
      memories.set(ids[index] ?? timeId('mem'), { ...record, ...own, text, at: record.at + index });
      return isEpisode(record) ? [] : [text];
    });
    return capMemories(memories, now);
  }, session);
  return added;
}

function hearAgain(memories: Map<string, MemoryRecord>, id: string, at: number): void {
  const record = memories.get(id);
  if (!record || !isLive(record)) return;
  const last = Math.max(record.last ?? record.at, at);
  memories.set(id, { ...record, seen: (record.seen ?? 1) + 1, last });
}

function giveCues(
  memories: Map<string, MemoryRecord>,
  id: string,
  cues: readonly string[] | undefined,
): void {
  const record = memories.get(id);
  if (record && isLive(record) && !record.cues && cues?.length)
    memories.set(id, { ...record, cues });
}

/** A memory that says nearly the same was heard again. Returns whether there is one. */
function mergeIntoKnown(
  memories: Map<string, MemoryRecord>,
  { text, at, cues }: MemoryRecord,
  owner: string | undefined,
): boolean {
  for (const [id, known] of memories) {
    const mayMerge = isLive(known) && !isEpisode(known) && isVisibleTo(known, owner);
    if (!mayMerge || bigramSimilarity(known.text, text) < 0.6) continue;
    // Long sentences about two things read alike, too.
    if (differentFacts(known.text, text)) continue;
    hearAgain(memories, id, at);
    giveCues(memories, id, cues);
    return true;
  }
  return false;
}
