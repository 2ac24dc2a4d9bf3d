import { oneName } from '~/grammar/vault-paths';

import type { AgreedVersion, SyncVaultAdapter } from './sync-types';

type Hash = string | null | Error;

/**
 * Where a disk takes two names for one, a file counts under the name that was agreed on, whatever it is called
 * here. Two such disks that disagree on a folder's name would otherwise move its files to and fro for ever.
 */
export async function keepAgreedNames(
  found: ReadonlyMap<string, Hash>,
  agreed: ReadonlyMap<string, AgreedVersion>,
  adapter: SyncVaultAdapter,
): Promise<ReadonlyMap<string, Hash>> {
  const isAgreed = (path: string) => (agreed.get(path)?.hash ?? null) !== null;
  const missing = [...agreed.keys()].filter((path) => isAgreed(path) && !found.has(path));
  if (missing.length === 0) return found;
  const others = new Map<string, string>();
  for (const [path, hash] of found) {
    if (hash !== null && !isAgreed(path)) others.set(oneName(path), path);
  }
  const renamed = missing.filter((path) => others.has(oneName(path)));
  const named = new Map(found);
  for (const [path, hash] of await adapter.hashes(renamed)) {
    // Another disk has nothing under the old name.
    if (hash === null) continue;
    named.delete(others.get(oneName(path)) ?? path);
    named.set(path, hash);
  }
  return named;
}
