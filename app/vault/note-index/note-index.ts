import { byCodeUnit } from '~/base/sorting';
import { createStore } from '~/base/store';
import { isLinkTo } from '~/grammar/links';
import type { NoteIndexEntry } from '~/grammar/scroll-record';
import { fileNameOf } from '~/grammar/vault-paths';

export interface NoteIndexState {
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

/** The scrolls that link to this one, sorted by path. */
export function backlinksOf(path: string): string[] {
  const linking: string[] = [];
  const name = plainName(path);
  for (const [other, entry] of entries) {
    if (other === path || !linkedNames(entry).has(name)) continue;
    if (entry.targets.some((target) => isLinkTo(target, path))) linking.push(other);
  }
  return linking.sort(byCodeUnit);
}

const plainName = (path: string): string => fileNameOf(path).replace(/\.md$/i, '').normalize();

const knownNames = new WeakMap<NoteIndexEntry, ReadonlySet<string>>();

/** The names that a scroll links to, without folders. Each typed word asks for them in all scrolls. */
function linkedNames(entry: NoteIndexEntry): ReadonlySet<string> {
  const names = knownNames.get(entry) ?? new Set(entry.targets.map(plainName));
  knownNames.set(entry, names);
  return names;
}

/** Only the indexing writes records; it tells the screens by raising the version. */
export function setIndexEntry(path: string, entry: NoteIndexEntry, hash: string): void {
  entries.set(path, entry);
  hashes.set(path, hash);
}

export function dropIndexEntry(path: string): void {
  entries.delete(path);
  hashes.delete(path);
}

export function clearNoteIndex(): void {
  entries.clear();
  hashes.clear();
}
