import { isIndexable } from '~/grammar/scroll-names';
import { indexNote } from '~/grammar/scroll-record';

import { onAppChange, onExternalChange } from '../changes';
import { statFiles } from '../files/file-times';
import { readVaultText, type VaultText } from '../files/files';
import { currentSession, vaultState, type VaultSession } from '../session';
import { IndexCache } from './index-cache';
import {
  clearNoteIndex,
  dropIndexEntry,
  indexEntries,
  noteIndexState,
  setIndexEntry,
} from './note-index';

/** What indexing one opening of a vault keeps in mind. */
interface Indexing {
  readonly session: VaultSession;
  readonly cache: IndexCache;
  /** Counts the passes over the whole vault: a new one ends the one before. */
  generation: number;
  /** For each scroll being read, the read that began last: it has the newest text. */
  readonly reads: Map<string, symbol>;
}

interface ScrollRead {
  readonly id: symbol;
  readonly text: VaultText | null | 'failed';
}

/** How long the page is kept busy at a stretch, in ms: more when it has nothing else to do. */
const shortStretch = 4;
const longStretch = 16;
const readsAtOnce = 16;
/** Screens work through all records at each new version, so that versions must not come too fast. */
const versionInterval = 250;

let indexing: Indexing | null = null;

/** Keeps the note index true to the open vault. Returns the way to stop. */
export function startNoteIndex(): () => void {
  const stops = [
    vaultState.subscribe(followVault),
    onAppChange(reindexChanged),
    onExternalChange((paths) => (paths ? reindexChanged(paths) : reindexVault())),
    leaveVault,
  ];
  followVault();
  return () => {
    for (const stop of stops) stop();
  };
}

function followVault(): void {
  const session = currentSession();
  if (indexing && indexing.session !== session) leaveVault();
  if (indexing || !session || vaultState.get().phase !== 'ready') return;
  const own = { session, cache: new IndexCache(session.key), generation: 0, reads: new Map() };
  indexing = own;
  void own.cache.load().then(() => {
    if (indexing === own) reindexVault();
  });
}

function leaveVault(): void {
  indexing = null;
  clearNoteIndex();
  noteIndexState.set(({ version }) => ({ version: version + 1, ready: false }));
}

function reindexVault(): void {
  if (!indexing) return;
  indexing.generation++;
  const { files } = vaultState.get();
  const present = new Set(files);
  indexing.cache.keepOnly(present);
  for (const path of indexEntries().keys()) if (!present.has(path)) dropIndexEntry(path);
  void reindexNotes(indexing, files, false);
}

function reindexChanged(paths: readonly string[]): void {
  if (indexing && paths.some(isIndexable)) void reindexNotes(indexing, paths, true);
}

/**
 * Brings the records of these scrolls up to date. `changed` reads them all; otherwise, in a pass over
 * the whole vault, a scroll is read only when it was modified since its record was made.
 */
async function reindexNotes(
  own: Indexing,
  paths: readonly string[],
  changed: boolean,
): Promise<void> {
  const { cache, generation } = own;
  const isOver = () => indexing !== own || (!changed && own.generation !== generation);
  const scrolls = paths.filter(isIndexable);
  const times = await statFiles(scrolls, own.session).catch(() => null);
  if (isOver()) return;

  const isKnown = (path: string) => {
    const time = times?.get(path);
    return !changed && time !== undefined && cache.get(path)?.m === time;
  };
  const known = new Set(scrolls.filter(isKnown));
  const unread = scrolls.filter((path) => !known.has(path));
  const reads = startedAhead(unread, readsAtOnce, (path) => readScroll(own, path));
  let worked = 0;
  let stretch = shortStretch;
  let versionAt = performance.now();
  for (const path of scrolls) {
    if (known.has(path)) {
      const entry = cache.get(path);
      if (entry) setIndexEntry(path, entry.f, entry.h);
      continue;
    }
    const read = await reads.next();
    if (read.done || isOver()) return;
    const workedFrom = performance.now();
    takeText(own, path, read.value, times?.get(path));
    worked += performance.now() - workedFrom;
    if (worked < stretch) continue;
    if (performance.now() - versionAt > versionInterval) {
      noteIndexState.set((state) => ({ ...state, version: state.version + 1 }));
      versionAt = performance.now();
    }
    stretch = Math.min(Math.max(await idleTime(), shortStretch), longStretch);
    worked = 0;
  }
  if (isOver()) return;
  noteIndexState.set(({ version, ready }) => ({ version: version + 1, ready: ready || !changed }));
}

/** Waits until the page is idle and answers for how many ms it expects to stay so. */
const idleTime = (): Promise<number> =>
  new Promise((resolve) => {
    if (typeof requestIdleCallback !== 'function') setTimeout(resolve, 16, 0);
    else requestIdleCallback((idle) => resolve(idle.timeRemaining()), { timeout: 200 });
  });

/** The results of a job for each item in order, with some of the next ones always under way. */
async function* startedAhead<Item, Result>(
  items: readonly Item[],
  atOnce: number,
  job: (item: Item) => Promise<Result>,
): AsyncGenerator<Result, void> {
  const started: Promise<Result>[] = [];
  for (const item of items) {
    started.push(job(item));
    if (started.length === atOnce) yield* started.splice(0, 1);
  }
  yield* started;
}

async function readScroll({ session, reads }: Indexing, path: string): Promise<ScrollRead> {
  const id = Symbol(path);
  reads.set(path, id);
  const text = await readVaultText(path, session).catch(() => 'failed' as const);
  return { id, text };
}

/** Makes the record of a scroll that was read. One that can't be read keeps the record it had. */
function takeText(
  { cache, reads }: Indexing,
  path: string,
  { id, text }: ScrollRead,
  time: number | undefined,
): void {
  if (reads.get(path) !== id) return;
  reads.delete(path);
  if (text === 'failed') return;
  if (!text) {
    dropIndexEntry(path);
    cache.delete(path);
    return;
  }
  // The copy has its own strings: pieces cut out of the text would keep all of it in memory.
  const record = structuredClone(indexNote(text.text));
  setIndexEntry(path, record, text.hash);
  if (time === undefined) cache.delete(path);
  else cache.set(path, { m: time, h: text.hash, f: record });
}
