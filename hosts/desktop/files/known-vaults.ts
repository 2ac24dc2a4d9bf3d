import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';

import { makeQueue } from '~/base/queue';

import { keepPrivately } from '../private-file';
import { hasCode } from '../whole-file';

/** A folder that the user opened as a vault. */
export interface KnownVault {
  readonly key: string;
  readonly name: string;
  readonly path: string;
  readonly lastOpened: number;
  /** The shell keeps this one itself, for the user's account. */
  readonly managed?: boolean;
}

const longest = 20;

/** Names a folder to pages, which learn nothing from it and can't make one up. The same from start to start. */
export const keyOfPlace = (place: string): string =>
  `folder-${createHash('sha256').update(place).digest('hex').slice(0, 32)}`;

/** The vaults opened on this computer, newest first, kept in a file of the shell's own. */
export class KnownVaults {
  readonly #file: string;
  readonly #inTurn = makeQueue();

  constructor(file: string) {
    this.#file = file;
  }

  all(): Promise<readonly KnownVault[]> {
    return this.#inTurn('file', () => this.#read());
  }

  async find(key: string): Promise<KnownVault | undefined> {
    return (await this.all()).find((vault) => vault.key === key);
  }

  async remember(vault: Omit<KnownVault, 'lastOpened'>): Promise<void> {
    await this.#change((vaults) => [
      { ...vault, lastOpened: Date.now() },
      ...vaults.filter(({ key }) => key !== vault.key),
    ]);
  }

  async forget(forgotten: string): Promise<void> {
    await this.#change((vaults) => vaults.filter(({ key }) => key !== forgotten));
  }

  async #read(): Promise<readonly KnownVault[]> {
    try {
      const vaults: unknown = JSON.parse(await readFile(this.#file, 'utf8'));
      return Array.isArray(vaults) ? vaults.filter(isKnownVault) : [];
    } catch (error) {
      if (hasCode(error, 'ENOENT') || error instanceof SyntaxError) return [];
      throw error;
    }
  }

  #change(change: (vaults: readonly KnownVault[]) => readonly KnownVault[]): Promise<void> {
    return this.#inTurn('file', async () => {
      const vaults = change(await this.#read()).slice(0, longest);
      await keepPrivately(this.#file, `${JSON.stringify(vaults, null, 2)}\n`);
    });
  }
}

const isKnownVault = (value: unknown): value is KnownVault =>
  typeof value === 'object' &&
  value !== null &&
  'key' in value &&
  typeof value.key === 'string' &&
  'name' in value &&
  typeof value.name === 'string' &&
  'path' in value &&
  typeof value.path === 'string';
