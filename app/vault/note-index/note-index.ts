import { byCodeUnit } from '~/base/sorting';
import { createStore } from '~/base/store';
import { isLinkTo } from '~/grammar/links';
import type { NoteIndexEntry } from '~/grammar/scroll-record';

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
  for (const [other, { targets }] of entries) {
    if (other !== path && targets.some((target) => isLinkTo(target, path))) linking.push(other);
  }
  return linking.sort(byCodeUnit);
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
