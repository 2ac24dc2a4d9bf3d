import { expect, vi } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, vaultState, type VaultSession } from '~/vault/session';

import { getMemories } from './memories';
import type { MemoryRecord } from './memory-record';

/** For tests: opens a vault in which these memories stand, and waits until they were read. */
export async function openVaultOf(
  memories: Readonly<Record<string, MemoryRecord>>,
): Promise<{ readonly vault: MemoryVault; readonly session: VaultSession }> {
  const files = { '.vesk/data/servant-memory.json': JSON.stringify({ memories }) };
  const vault = makeMemoryVault({ key: crypto.randomUUID(), files });
  const session = beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  const ids = Object.keys(memories).sort();
  await vi.waitFor(() =>
    expect(
      getMemories()
        .map(({ id }) => id)
        .sort(),
    ).toEqual(ids),
  );
  return { vault, session };
}
