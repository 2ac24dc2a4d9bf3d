import { fileNameOf, folderOf, joinPath, oneName } from '~/grammar/vault-paths';

import type { SyncLedger } from './sync-ledger';
import type { SyncVaultAdapter } from './sync-types';

type Hash = string | null | Error;

export interface NamedFiles {
  /** By the names that the files have at the site. */
  readonly hashes: ReadonlyMap<string, Hash>;
  /** What the file with this name at the site is called here, or would be. */
  placeOf(path: string): string;
}

/**
 * One file may be called otherwise on each device: macOS takes Hangul apart, and most disks take names for one
 * that differ only in case. It counts under the name that the site knows. Otherwise it would be doubled where
 * names aren't taken for one, or be moved to and fro for ever.
 */
export async function nameAsSite(
  found: ReadonlyMap<string, Hash>,
  { agreed, heads }: Pick<SyncLedger, 'agreed' | 'heads'>,
  adapter: SyncVaultAdapter,
): Promise<NamedFiles> {
  const hashes = new Map(found);
  const places = new Map<string, string>();
  const strangers = [...found].filter(([path, hash]) => hash !== null && !agreed.get(path)?.hash);
  if (strangers.length === 0) return { hashes, placeOf: (path) => path };

  const missing = new Map<string, string>();
  for (const known of [heads, agreed]) {
    for (const [path, { hash }] of known) {
      if (hash !== null && !found.has(path)) missing.set(oneName(path), path);
    }
  }
  const looksAlike = (path: string, other: string) => path.normalize() === other.normalize();
  const doubtful = strangers.flatMap(([place]) => {
    const path = missing.get(oneName(place));
    return path === undefined || looksAlike(path, place) ? [] : [path];
  });
  // Whether a disk minds the case only it can tell: there is nothing under the other name if it does.
  const reached = await adapter.hashes(doubtful);
  for (const [place, hash] of strangers) {
    const known = missing.get(oneName(place)) ?? place.normalize();
    const isOne = looksAlike(known, place) || (reached.get(known) ?? null) !== null;
    const path = isOne ? known : place.normalize();
    if (hashes.has(path)) continue;
    hashes.delete(place);
    hashes.set(path, hash);
    places.set(path, place);
  }
  const folders = renamedFolders(places);
  const folderHere = (folder: string): string =>
    folder === ''
      ? ''
      : (folders.get(folder) ?? joinPath(folderHere(folderOf(folder)), fileNameOf(folder)));
  return {
    hashes,
    // What is new goes into the folder that is there, not into one that looks the same.
    placeOf: (path) =>
      places.get(path) ??
      (hashes.has(path) ? path : joinPath(folderHere(folderOf(path)), fileNameOf(path))),
  };
}

function renamedFolders(places: ReadonlyMap<string, string>): ReadonlyMap<string, string> {
  const folders = new Map<string, string>();
  for (const [path, place] of places) {
    let [there, here] = [folderOf(path), folderOf(place)];
    for (; there !== here && !folders.has(there); there = folderOf(there), here = folderOf(here)) {
      folders.set(there, here);
    }
  }
  return folders;
}
