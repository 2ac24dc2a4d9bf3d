import { createStore } from '~/base/store';

import type { FileStamp } from '../back-ends/back-end';
import { currentSession, type VaultSession } from '../session';
import type { Renames } from '../changes';

/** When files were last modified, in ms, by their paths. */
export type FileTimes = Pick<ReadonlyMap<string, number>, 'get'>;

/** Lives on: a copy for each file that is written would take too long in a large vault. */
const times = new Map<string, number>();
/** Another object each time, by which the store notices a change. */
const view = (): FileTimes => ({ get: (path) => times.get(path) });

/** The times of the open vault's files, as far as they are known: from the index, or since somebody asked. */
export const modifiedTimes = createStore(view());

let session: VaultSession | null = null;
let fetching = new Set<string>();
let failed = false;

/** Forgets the times of the vault before; each session starts from nothing. */
export function forgetFileTimes(): void {
  session = currentSession();
  fetching = new Set();
  failed = false;
  times.clear();
  modifiedTimes.set(view());
}

/** Sets and drops single times; undefined drops one. */
export function noteFileTimes(changes: Iterable<readonly [string, number | undefined]>): void {
  for (const [path, time] of changes) {
    if (time === undefined) times.delete(path);
    else times.set(path, time);
  }
  modifiedTimes.set(view());
}

/** Takes up times that were found on the way to something else. Those known already may be newer. */
export function addFileTimes(own: VaultSession, found: Iterable<readonly [string, number]>): void {
  const added = [...found].filter(([path]) => !times.has(path));
  if (own.isOpen && added.length > 0) noteFileTimes(added);
}

/** Known times go with their files. */
export function moveFileTimes(renames: Renames): void {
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
  const wanted = paths.filter((path) => !fetching.has(path) && (force || !times.has(path)));
  if (wanted.length === 0) return;
  const marks = fetching;
  for (const path of wanted) marks.add(path);
  try {
    const found = await statFiles(wanted, own);
    if (found && own.isOpen) noteFileTimes(found);
  } catch {
    if (own.isOpen) failed = true;
  } finally {
    for (const path of wanted) marks.delete(path);
  }
}

/** Fetches again those of the times that somebody has asked for. */
export function refreshKnownTimes(paths: readonly string[]): Promise<void> {
  return loadModifiedTimes(
    paths.filter((path) => times.has(path)),
    true,
  );
}

/** Modification times straight from the vault, or null when no vault is open or it can't tell. */
export async function statFiles(
  paths: readonly string[],
  own = currentSession(),
): Promise<ReadonlyMap<string, number> | null> {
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
