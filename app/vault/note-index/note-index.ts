import { byCodeUnit } from '~/base/sorting';
import { createStore } from '~/base/store';
import type { NoteIndexEntry } from '~/grammar/scroll-record';
import { fileNameOf } from '~/grammar/vault-paths';

interface NoteIndexState {
  /** Rises when records changed. Take this in a screen, then read the records. */
  readonly version: number;
  /** A pass over scrolls has been completed. */
  readonly ready: boolean;
}

export const noteIndexState = createStore<NoteIndexState>({ version: 0, ready: false });

const entries = new Map<string, NoteIndexEntry>();
const hashes = new Map<string, string>();

/** The records of the open vault's scrolls by path. The map lives on: read it, don't keep it. */
export const indexEntries = (): ReadonlyMap<string, NoteIndexEntry> => entries;

export const indexEntry = (path: string): NoteIndexEntry | undefined => entries.get(path);

/** The hash of the content that a scroll's record was read from. */
export const indexedHash = (path: string): string | undefined => hashes.get(path);

/** The name that a link or a path ends in → the scrolls with links to that name. */
const linking = new Map<string, Set<string>>();

const plainName = (path: string): string => fileNameOf(path).replace(/\.md$/i, '').normalize();

/** The scrolls with a link to this one's name, whatever folders the link names, sorted by path. */
export const backlinksOf = (path: string): string[] =>
  [...(linking.get(plainName(path)) ?? [])].filter((other) => other !== path).sort(byCodeUnit);

function forgetLinks(path: string): void {
  for (const name of entries.get(path)?.targets.map(plainName) ?? []) {
    const scrolls = linking.get(name);
    if (scrolls?.delete(path) && scrolls.size === 0) linking.delete(name);
  }
}

/** Only the indexing writes records; it tells the screens by raising the version. */
export function setIndexEntry(path: string, entry: NoteIndexEntry, hash: string): void {
  hashes.set(path, hash);
  if (entries.get(path) === entry) return;
  forgetLinks(path);
  entries.set(path, entry);
  for (const name of entry.targets.map(plainName)) {
    const scrolls = linking.get(name) ?? new Set();
    linking.set(name, scrolls.add(path));
  }
}

export function dropIndexEntry(path: string): void {
  forgetLinks(path);
  entries.delete(path);
  hashes.delete(path);
}

export function clearNoteIndex(): void {
  entries.clear();
  hashes.clear();
  linking.clear();
}
