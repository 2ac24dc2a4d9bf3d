import { createStore } from '~/base/store';

import type { Vault } from './back-ends/back-end';

/** An entry of the list of vaults opened before. `path` says where it lies, as far as anybody can tell. */
export interface RecentVault {
  readonly key: string;
  readonly name: string;
  readonly lastOpened: number;
  readonly path?: string;
}

export interface VaultState {
  readonly phase: 'opening' | 'ready' | 'none';
  readonly name: string;
  /** Keys every record that is kept for a vault; empty without one. */
  readonly key: string;
  /** All paths of the vault, sorted by code units. A change always brings a new array. */
  readonly files: readonly string[];
  /** `files` was read from the vault since it opened, and is not just what the last visit saw. */
  readonly listed: boolean;
  readonly error: string | null;
  readonly recent: readonly RecentVault[];
  /** The account's id of this vault. */
  readonly id: string | null;
  /** On a phone, the shared folder that holds the vault. */
  readonly path: string | null;
}

const noVault = { name: '', key: '', files: [], listed: false, id: null, path: null } as const;

export const vaultState = createStore<VaultState>({
  ...noVault,
  phase: 'opening',
  error: null,
  recent: [],
});

const notOpen = '볼트가 열려 있지 않습니다';

/**
 * One opening of a vault. Whatever takes time takes the session when it begins and keeps it, so that
 * nothing begun in one vault ends in another: once the vault was left, its session refuses.
 */
export class VaultSession {
  #vault: Vault | null;
  readonly #leaving = new AbortController();
  readonly key: string;
  /** Aborted once the vault was left. What waits for others in its name joins it. */
  readonly signal = this.#leaving.signal;

  constructor(vault: Vault) {
    this.#vault = vault;
    this.key = vault.key;
  }

  get isOpen(): boolean {
    return this.#vault !== null;
  }

  /** The back-end. Ask for it anew after each wait: it fails once the vault was left. */
  get vault(): Vault {
    if (!this.#vault) throw new Error(notOpen);
    return this.#vault;
  }

  close(): void {
    this.#vault = null;
    this.#leaving.abort();
  }
}

let current: VaultSession | null = null;

/** The open session, or null. */
export const currentSession = (): VaultSession | null => current;

/** The open session; fails when no vault is open. */
export function openSession(): VaultSession {
  if (!current) throw new Error(notOpen);
  return current;
}

/** Leaves the session before and makes this vault the open one. Only opening a vault does this. */
export function beginSession(vault: Vault): VaultSession {
  current?.close();
  current = new VaultSession(vault);
  vaultState.set((state) => ({
    ...noVault,
    phase: 'opening',
    name: vault.name,
    key: vault.key,
    error: null,
    recent: state.recent,
    path: vault.path ?? null,
  }));
  return current;
}

/** Leaves the open vault for none. */
export function endSession(): void {
  current?.close();
  current = null;
  vaultState.set((state) => ({ ...noVault, phase: 'none', error: null, recent: state.recent }));
}
