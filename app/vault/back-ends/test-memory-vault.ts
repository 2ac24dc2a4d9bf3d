import { encodeUtf8, decodeUtf8, sha256Hex } from '~/base/bytes';
import { byCodeUnit } from '~/base/sorting';
import { isListedPath } from '~/grammar/vault-files';
import { checkVaultPath } from '~/grammar/vault-paths';

import type { Vault } from './back-end';

interface StoredFile {
  readonly bytes: Uint8Array;
  readonly time: number;
}

/** A vault in memory that a test can look into and disturb. */
export interface MemoryVault extends Vault {
  /** What is stored, as text. */
  text(path: string): string | undefined;
  paths(): readonly string[];
  /** Another program's change: no hash is asked for, and whoever watches hears of it. Null deletes. */
  outside(path: string, content: string | Uint8Array | null): void;
}

export interface MemoryVaultOptions {
  readonly name?: string;
  readonly key?: string;
  readonly files?: Readonly<Record<string, string | Uint8Array>>;
  /** Awaited before each operation takes effect: a place to be slow or to fail. */
  readonly before?: (
    operation: 'list' | 'read' | 'write' | 'remove',
    path: string,
  ) => Promise<void>;
}

export function makeMemoryVault(options: MemoryVaultOptions = {}): MemoryVault {
  const { name = '서재', key = `memory:${name}`, before } = options;
  const files = new Map<string, StoredFile>();
  const watchers = new Set<(paths: readonly string[] | null) => void>();
  const store = (path: string, content: string | Uint8Array) =>
    files.set(path, {
      bytes: typeof content === 'string' ? encodeUtf8(content) : content.slice(),
      time: Date.now(),
    });
  for (const [path, content] of Object.entries(options.files ?? {})) store(path, content);

  // The check and the change it allows happen in one go, as a real store would do it.
  const changeIf = async (path: string, expected: string | null, change: () => void) => {
    for (;;) {
      const found = files.get(path);
      const hash = found ? await sha256Hex(found.bytes) : null;
      if (files.get(path) !== found) continue;
      if (hash !== expected) throw new Error(`FILE_CHANGED: ${path}`);
      change();
      return;
    }
  };

  return {
    name,
    key,
    async remember() {},
    isEmpty: async () => files.size === 0,
    async list() {
      await before?.('list', '');
      return [...files.keys()].filter(isListedPath).sort(byCodeUnit);
    },
    hasUnlisted: async (folder) =>
      [...files.keys()].some((path) => path.startsWith(`${folder}/`) && !isListedPath(path)),
    async read(path) {
      checkVaultPath(path);
      await before?.('read', path);
      return files.get(path)?.bytes.slice() ?? null;
    },
    async write(path, bytes, expected) {
      checkVaultPath(path);
      await before?.('write', path);
      await changeIf(path, expected, () => store(path, bytes));
    },
    async remove(path, expected) {
      checkVaultPath(path);
      await before?.('remove', path);
      await changeIf(path, expected, () => files.delete(path));
    },
    async stat(paths) {
      const times = new Map<string, number>();
      for (const path of paths) {
        const time = files.get(path)?.time;
        if (time !== undefined) times.set(path, time);
      }
      return times;
    },
    async watch(changed) {
      watchers.add(changed);
      return () => void watchers.delete(changed);
    },
    text(path) {
      const found = files.get(path);
      return found && decodeUtf8(found.bytes).text;
    },
    paths: () => [...files.keys()].sort(byCodeUnit),
    outside(path, content) {
      if (content === null) files.delete(path);
      else store(path, content);
      for (const changed of [...watchers]) changed([path]);
    },
  };
}
