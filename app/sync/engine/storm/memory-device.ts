import { vi } from 'vitest';

import { sha256Hex } from '~/base/bytes';
import { makeQueue } from '~/base/queue';
import { conflictCopyPath, splitExtension } from '~/grammar/vault-paths';
import type { MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { freeTrashPath } from '~/vault/files/trash';

import type { SyncVaultAdapter } from '../sync-types';

/** Gives Node the locks of a browser. Returns the way back. */
export function openLocks(): () => void {
  const queue = makeQueue();
  const request = (name: string, { signal }: LockOptions, work: () => Promise<unknown>) =>
    queue(name, () => {
      signal?.throwIfAborted();
      return work();
    });
  vi.stubGlobal('navigator', { locks: { request } });
  return () => vi.unstubAllGlobals();
}

/** A vault in memory as sync reaches it, with the device's records beside it. */
export function memoryAdapter(
  vault: MemoryVault,
  records: Map<string, unknown>,
  log: SyncVaultAdapter['log'] = () => {},
): SyncVaultAdapter {
  const hashAt = async (path: string) => {
    const bytes = await vault.read(path);
    return bytes && sha256Hex(bytes);
  };
  const write = async (path: string, bytes: Uint8Array | null, expected: string | null) => {
    if (bytes) return vault.write(path, bytes, expected);
    const old = await vault.read(path);
    const place = await freeTrashPath(vault, path);
    await vault.remove(path, expected);
    if (old) await vault.write(place, old, null);
  };
  const conflictCopy = async (path: string, bytes: Uint8Array) => {
    const taken = new Set(vault.paths());
    const copy = conflictCopyPath(path, (candidate) => taken.has(candidate));
    await vault.write(copy, bytes, null);
    return copy;
  };
  return {
    list: () => vault.list(),
    hashes: async (paths) => {
      const hashes = new Map<string, string | null>();
      for (const path of paths) hashes.set(path, await hashAt(path));
      return hashes;
    },
    isTrashed: async (path, hash) => {
      const [stem] = splitExtension(`.trash/${path}`);
      const copies = vault.paths().filter((place) => place.startsWith(stem));
      return (await Promise.all(copies.map(hashAt))).includes(hash);
    },
    read: (path) => vault.read(path),
    write,
    conflictCopy,
    setAside: async (path, { before, join, movedTo = path }, onlyJoined) => {
      const bytes = await vault.read(path);
      if (!bytes) return null;
      const there = before && movedTo !== path ? await vault.read(movedTo) : null;
      const joined = there && (await join(bytes, there));
      if (onlyJoined && !joined) return null;
      if (joined) await write(movedTo, joined, await sha256Hex(there));
      const place = joined ? movedTo : await conflictCopy(path, bytes);
      await write(path, null, await sha256Hex(bytes));
      return place;
    },
    load: async (key) => structuredClone(records.get(key)),
    save: async (key, value) => void records.set(key, structuredClone(value)),
    log,
  };
}
