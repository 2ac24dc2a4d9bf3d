import { appLog } from '~/base/app-log';
import { sha256Hex } from '~/base/bytes';
import { localGet, localPut } from '~/base/device-database';
import { folderOf, joinPath, splitExtension } from '~/grammar/vault-paths';
import { statFiles } from '~/vault/files/file-times';
import { readVaultBytes } from '~/vault/files/files';
import { flushFileSetChanges, syncWriteFile } from '~/vault/files/sync-writes';
import { openSession, type VaultSession } from '~/vault/session';

import type { SyncVaultAdapter } from '../engine/sync-types';
import { keepConflictCopy } from './conflict-copy';
import { CachedHashes } from './hash-cache';
import { expectEcho, markHashesStale, tellOwnWrites } from './sync-echo';
import { syncPriority } from './sync-priority';

/** The first files show soon, the others in larger heaps: each announcement makes lists and screens follow. */
const firstHeap = 25;
const laterHeap = 200;

/** What dresses and extends the application takes effect at once. */
const urgentFile = /^\.vesk\/(?:(?:modes|themes|snippets)\/|(?:modes|appearance)\.json$)/;

/** The open vault as sync reaches it. It fails once that vault was left, and never reaches another one. */
export function createSyncVaultAdapter(session = openSession()): SyncVaultAdapter {
  const cache = new CachedHashes(session);
  /** Written and not announced yet. */
  const written = new Set<string>();
  let heap = firstHeap;

  const flush = () => {
    // Before, for those who hear of it now; after, for what they tell in turn.
    expectEcho(written);
    tellOwnWrites(() => flushFileSetChanges(session));
    expectEcho(written);
    written.clear();
    heap = laterHeap;
  };

  return {
    list: () => cache.list(),
    hashes: (paths) => cache.hashes(paths),
    isTrashed: (path, hash) => isTrashed(session, path, hash),
    async read(path) {
      const bytes = await readVaultBytes(path, session);
      await cache.check(path, bytes);
      return bytes;
    },
    async write(path, bytes, expected) {
      expectEcho([path]);
      try {
        await syncWriteFile(path, bytes, expected, true, session);
      } finally {
        markHashesStale([path]);
      }
      // Writing may have taken longer than an echo lasts.
      expectEcho([path]);
      written.add(path);
      if (written.size >= heap || urgentFile.test(path)) flush();
    },
    flush,
    priority: (path) => syncPriority(path),
    async conflictCopy(path, bytes) {
      const copy = await keepConflictCopy(path, bytes, session);
      markHashesStale([copy]);
      return copy;
    },
    load: localGet,
    save: localPut,
    log: (level, text) => appLog(level, '동기화', text),
  };
}

/** Deleted again and again, a file or a folder around it gets these numbers in the trash. */
const trashNumbers = ['', ...Array.from({ length: 8 }, (_, index) => ` ${index + 2}`)];

async function isTrashed(session: VaultSession, path: string, hash: string): Promise<boolean> {
  const there = await statFiles(trashPlaces(path), session);
  for (const place of there?.keys() ?? []) {
    const bytes = await readVaultBytes(place, session);
    if (bytes && (await sha256Hex(bytes)) === hash) return true;
  }
  return false;
}

/** Where the file can be if it, or a folder around it, was put into the trash. */
function trashPlaces(path: string): readonly string[] {
  const [stem, extension] = splitExtension(path);
  const places = trashNumbers.map((number) => `.trash/${stem}${number}${extension}`);
  for (let folder = folderOf(path); folder !== ''; folder = folderOf(folder)) {
    const rest = path.slice(folder.length + 1);
    const numbers = trashNumbers.slice(1);
    places.push(...numbers.map((number) => joinPath(`.trash/${folder}${number}`, rest)));
  }
  return places;
}
