import { createStore } from '~/base/store';

import type { FileStamp } from '../back-ends/back-end';
import { currentSession, type VaultSession } from '../session';
import type { Renames } from '../changes';

type Times = ReadonlyMap<string, number>;

const none: Times = new Map();

/** When files of the open vault were last modified, in ms. Filled with the index, and as somebody asks. */
export const modifiedTimes = createStore<Times>(none);

let session: VaultSession | null = null;
let fetching = new Set<string>();
let failed = false;

/** Forgets the times of the vault before; each session starts from nothing. */
export function forgetFileTimes(): void {
  session = currentSession();
  fetching = new Set();
  failed = false;
  modifiedTimes.set(none);
}

/** Sets and drops single times; undefined drops one. */
export function noteFileTimes(changes: Iterable<readonly [string, number | undefined]>): void {
  const next = new Map(modifiedTimes.get());
  for (const [path, time] of changes) {
    if (time === undefined) next.delete(path);
    else next.set(path, time);
  }
  modifiedTimes.set(next);
}

/** Takes up times that were found on the way to something else. Those known already may be newer. */
export function addFileTimes(own: VaultSession, found: Iterable<readonly [string, number]>): void {
  const known = modifiedTimes.get();
  const added = [...found].filter(([path]) => !known.has(path));
  if (own.isOpen && added.length > 0) noteFileTimes(added);
}

/** Known times go with their files. */
export function moveFileTimes(renames: Renames): void {
  const times = modifiedTimes.get();
  const known = [...renames].filter(([from]) => times.has(from));
  if (known.length === 0) return;
  noteFileTimes([
    ...known.map(([from]) => [from, undefined] as const),
    ...known.map(([from, to]) => [to, times.get(from)] as const),
  ]);
}

/** Fetches the times that are not known yet, or all of them with `force`. */
export async function loadModifiedTimes(paths: readonly string[], force = false): Promise<void> {
  const own = currentSession();
  if (!own?.vault.stat) return;
  if (own !== session) forgetFileTimes();
  if (failed) return;
  const known = modifiedTimes.get();
  const wanted = paths.filter((path) => !fetching.has(path) && (force || !known.has(path)));
  if (wanted.length === 0) return;
  const marks = fetching;
  for (const path of wanted) marks.add(path);
  try {
    const times = await statFiles(wanted, own);
    if (times && own.isOpen) noteFileTimes(times);
  } catch {
    if (own.isOpen) failed = true;
  } finally {
    for (const path of wanted) marks.delete(path);
  }
}

/** Fetches again those of the times that somebody has asked for. */
export function refreshKnownTimes(paths: readonly string[]): Promise<void> {
  const known = modifiedTimes.get();
  return loadModifiedTimes(
    paths.filter((path) => known.has(path)),
    true,
  );
}

/** Modification times straight from the vault, or null when no vault is open or it can't tell. */
export async function statFiles(
  paths: readonly string[],
  own = currentSession(),
): Promise<Times | null> {
  return own?.vault.stat ? inBatches(paths, 4000, (batch) => own.vault.stat?.(batch)) : null;
}

/** Content hashes straight from the vault, or null when no vault is open or it can't tell them cheaply. */
export async function hashFiles(
  paths: readonly string[],
  own = currentSession(),
): Promise<ReadonlyMap<string, FileStamp> | null> {
  return own?.vault.hashes ? inBatches(paths, 200, (batch) => own.vault.hashes?.(batch)) : null;
}

async function inBatches<Value>(
  paths: readonly string[],
  size: number,
  fetch: (batch: readonly string[]) => Promise<ReadonlyMap<string, Value>> | undefined,
): Promise<ReadonlyMap<string, Value>> {
  const all = new Map<string, Value>();
  for (let start = 0; start < paths.length; start += size) {
    const batch = await fetch(paths.slice(start, start + size));
    for (const [path, value] of batch ?? []) all.set(path, value);
  }
  return all;
}
