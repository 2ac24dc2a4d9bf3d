import type { Vault } from '~/vault/back-ends/back-end';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';

import { createSyncEngine, type SyncEngine } from '../sync-engine';
import type { SyncBackend, SyncStatus, SyncVaultAdapter } from '../sync-types';
import { memoryAdapter } from './memory-device';
import type { MemorySite } from './memory-site';

export type Files = Readonly<Record<string, string | Uint8Array>>;

export interface Disturbance {
  /** How the disk answers that keeps the vault. */
  readonly disk?: (vault: Vault) => Vault;
  readonly adapter?: (own: SyncVaultAdapter) => Partial<SyncVaultAdapter>;
  readonly backend?: (own: SyncBackend) => Partial<SyncBackend>;
}

export const siteFailure = (status: number, text = `동기화 서버 오류(${status})`): Error =>
  Object.assign(new Error(text), { status });

/** A device with one vault and a tab or more that sync it. */
export class TestDevice {
  readonly vault: MemoryVault;
  readonly records = new Map<string, unknown>();
  readonly log: string[] = [];
  /** Each status of any tab. */
  readonly statuses: SyncStatus[] = [];
  isOffline = false;
  engine: SyncEngine;

  constructor(
    readonly site: MemorySite,
    readonly name: string,
    files: Files = {},
    disturbance: Disturbance = {},
  ) {
    this.vault = makeMemoryVault({ name, files });
    this.engine = this.openTab(disturbance);
  }

  openTab({ disk, adapter, backend }: Disturbance = {}): SyncEngine {
    const vault = { ...this.vault, ...disk?.(this.vault) };
    const own = memoryAdapter(vault, this.records, (_level, text) => this.log.push(text));
    const { subscribe, ...requests } = { ...this.site.backend, ...backend?.(this.site.backend) };
    const online =
      <Arguments extends unknown[], Result>(ask: (...args: Arguments) => Promise<Result>) =>
      async (...args: Arguments): Promise<Result> => {
        if (this.isOffline) throw siteFailure(0, '서버에 닿지 못했습니다');
        return ask(...args);
      };
    const reached: SyncBackend = {
      changes: online(requests.changes),
      download: online(requests.download),
      ancestor: online(requests.ancestor),
      upload: online(requests.upload),
      commit: online(requests.commit),
      subscribe: (changed) => subscribe(() => this.isOffline || changed()),
    };
    return createSyncEngine({ ...own, ...adapter?.(own) }, reached, {
      scope: this.name,
      onStatus: (status) => this.statuses.push(status),
    });
  }

  /** Changes a file as its user does; null deletes it. */
  edit(path: string, content: string | Uint8Array | null): void {
    this.vault.outside(path, content);
    this.engine.notifyLocal();
  }

  /** The files by their paths, without the trash and without the minute in the names of copies. */
  files(): Readonly<Record<string, string | undefined>> {
    const paths = this.vault.paths().filter((path) => !path.startsWith('.trash/'));
    const entries = paths.map((path) => [
      path.replace(/충돌 [^)]+/, '충돌'),
      this.vault.text(path),
    ]);
    return Object.fromEntries(entries);
  }
}
