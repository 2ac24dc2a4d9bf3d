import 'fake-indexeddb/auto';
import { afterEach, beforeEach } from 'vitest';

import type { Vault } from '~/vault/back-ends/back-end';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { onAppChange } from '~/vault/changes';
import { relistVault } from '~/vault/files/file-list';
import { beginSession, endSession } from '~/vault/session';
import { pass, stopTime } from '~/vault/storm/storm-weather';

import { openLocks } from '../engine/storm/memory-device';
import { MemorySite } from '../engine/storm/memory-site';
import { TestDevice, type Disturbance } from '../engine/storm/test-device';
import { createSyncEngine, type SyncEngine } from '../engine/sync-engine';
// Loaded on first use, which takes real time.
import '../merge-files';
import { isToldBySync, markHashesStale } from './sync-echo';
import { createSyncVaultAdapter } from './vault-adapter';

// Each test of a file that imports this has a vault, devices and a site of its own.
export let cleanUp: (() => void)[];
/** What was read of the vault, or listed. */
export let asked: string[];
beforeEach(() => {
  cleanUp = [stopTime(), openLocks(), endSession];
  asked = [];
  markHashesStale(null);
});
afterEach(() => {
  for (const undo of cleanUp) undo();
});

export async function openVault(
  files: Readonly<Record<string, string>>,
  disk: (vault: MemoryVault) => Vault = (vault) => vault,
): Promise<MemoryVault> {
  const vault = makeMemoryVault({
    name: `볼트 ${Math.random()}`,
    files,
    before: async (operation, path) => {
      if (path.startsWith('큰')) throw new Error('파일이 너무 큽니다');
      if (operation === 'read' || operation === 'list') asked.push(`${operation} ${path}`);
    },
  });
  await relistVault(beginSession(disk(vault)));
  return vault;
}

export function startEngine(
  site: MemorySite,
  scope = `${Math.random()}`,
  adapter = createSyncVaultAdapter(),
  backend = site.backend,
): SyncEngine {
  const engine = createSyncEngine(adapter, backend, { scope, onStatus: () => {} });
  cleanUp.push(() => void engine.stop());
  engine.start();
  return engine;
}

/** Lets another device have the vault's files, and then this window go offline. */
export async function leaveOther(way?: Disturbance) {
  const site = new MemorySite();
  const scope = `${Math.random()}`;
  const engine = startEngine(site, scope);
  const other = new TestDevice(site, 'other', {}, way);
  other.engine.start();
  await pass(3_000);
  await engine.stop();
  const comeBack = (adapter = createSyncVaultAdapter()) => startEngine(site, scope, adapter);
  return { other, comeBack };
}

/** Lets the engine hear of edits. Returns the paths that it heard of. */
export function tellEdits(engine: SyncEngine): readonly string[] {
  const heard: string[] = [];
  cleanUp.push(
    onAppChange((paths) => {
      markHashesStale(paths);
      if (isToldBySync()) return;
      heard.push(...paths);
      engine.notifyLocal();
    }),
  );
  return heard;
}
