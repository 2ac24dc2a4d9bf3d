import { oneName } from '~/grammar/vault-paths';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { withoutCase } from '~/vault/back-ends/test-without-case';
import { wait, type Luck } from '~/vault/storm/storm-weather';

import { createSyncEngine, type SyncEngine } from '../sync-engine';
import type { PushItem, SyncBackend, SyncVaultAdapter } from '../sync-types';
import { memoryAdapter } from './memory-device';
import type { MemorySite } from './memory-site';
import { siteFailure } from './test-device';

export type Letter = 'a' | 'b';
export const letters: readonly Letter[] = ['a', 'b'];

interface Tab {
  readonly letter: Letter;
  readonly engine: SyncEngine;
  /** Its page is gone: nothing that it began goes on. */
  isKilled: boolean;
  /** It shows another vault now: what it began here gets no further into the vault. */
  hasLeft: boolean;
}

interface World {
  readonly luck: Luck;
  readonly sites: Readonly<Record<Letter, MemorySite>>;
  note(text: string): void;
}

/** A device with two vaults, whose tabs sync them over a bad line. */
export class StormDevice {
  readonly vaults: Readonly<Record<Letter, MemoryVault>> = {
    a: makeMemoryVault({ name: 'a' }),
    b: makeMemoryVault({ name: 'b' }),
  };
  readonly #records = new Map<string, unknown>();
  readonly #moves = new Map<string, string>();
  tabs: readonly Tab[] = [];
  /** Until then its pages stand still, as a phone lets them. */
  frozenUntil = 0;
  isOffline = false;
  /** Nothing more can be written, neither into its vaults nor into its records. */
  isFull = false;
  /** The share of commits whose answer gets lost. */
  losses = 0.2;
  /** The share of writes into a vault after which their page is gone. */
  breakdowns = 0.01;

  constructor(
    readonly name: string,
    readonly world: World,
    /** New files get their names with Hangul taken apart, which its disk doesn't mind. */
    readonly takesApart: boolean,
  ) {}

  openTab(letter: Letter): void {
    const { note, sites } = this.world;
    const tab = { letter, isKilled: false, hasLeft: false };
    const engine = createSyncEngine(this.#adapter(tab), this.#backend(tab, sites[letter].backend), {
      scope: `${this.name}:${letter}`,
      onStatus: ({ phase, error, problems }) => {
        if (error) note(`  ${this.name}:${letter} ${phase}: ${error}`);
        for (const { text } of problems) note(`  ${this.name}:${letter} leaves out: ${text}`);
      },
    });
    this.tabs = [...this.tabs, Object.assign(tab, { engine })];
    engine.start();
  }

  /** Ends a tab: killed at once, or in order. */
  closeTab(tab: Tab, isKilled: boolean): Promise<void> {
    this.tabs = this.tabs.filter((other) => other !== tab);
    tab.isKilled = isKilled;
    tab.hasLeft = true;
    return tab.engine.stop();
  }

  /** The browser's storage is cleared, but for the vaults. */
  forget(): void {
    this.#records.clear();
  }

  edit(letter: Letter, path: string, text: string | null): void {
    this.vaults[letter].outside(this.#placeOf(letter, path), text);
    for (const tab of this.tabs) if (tab.letter === letter) tab.engine.notifyLocal();
  }

  #placeOf(letter: Letter, path: string): string {
    if (!this.takesApart) return path;
    const known = this.vaults[letter].paths().find((place) => oneName(place) === oneName(path));
    return known ?? path.normalize('NFD');
  }

  rename(letter: Letter, path: string, next: string): void {
    const text = this.vaults[letter].text(this.#placeOf(letter, path)) ?? '';
    this.#moves.set(`${letter}/${path}`, next);
    this.vaults[letter].outside(next, text);
    this.edit(letter, path, null);
  }

  async #answer(tab: Pick<Tab, 'isKilled'>): Promise<void> {
    await wait(this.world.luck.below(30));
    while (Date.now() < this.frozenUntil) await wait(this.frozenUntil - Date.now());
    if (tab.isKilled) throw new Error('페이지가 끝났습니다');
  }

  #adapter(tab: Omit<Tab, 'engine'>): SyncVaultAdapter {
    const { luck, note } = this.world;
    const stored = this.vaults[tab.letter];
    const disk = { ...stored, ...(this.takesApart && withoutCase(stored)) };
    const findRoom = () => {
      if (this.isFull) throw new DOMException('full', 'QuotaExceededError');
    };
    const vault: MemoryVault = {
      ...disk,
      write: async (path, bytes, expected) => {
        findRoom();
        await disk.write(path, bytes, expected);
      },
    };
    const own = memoryAdapter(vault, this.#records, (_level, text) =>
      note(`  ${this.name}:${tab.letter} ${text}`),
    );
    const reach = async <Result>(work: () => Promise<Result>, isVault = true): Promise<Result> => {
      await this.#answer(tab);
      if (isVault && tab.hasLeft) throw new Error('볼트가 열려 있지 않습니다');
      const result = await work();
      await this.#answer(tab);
      return result;
    };
    return {
      list: () => reach(() => own.list()),
      hashes: (paths) => reach(() => own.hashes(paths)),
      isTrashed: (path, hash) => reach(() => own.isTrashed(path, hash)),
      read: (path) => reach(() => own.read(path)),
      write: (path, bytes, expected) =>
        reach(async () => {
          await own.write(path, bytes, expected);
          const running = luck.chance(this.breakdowns) && this.tabs.find((each) => each === tab);
          if (!running) return;
          note(`  ${this.name}:${tab.letter} is killed with ${path} just written`);
          void this.closeTab(running, true);
        }),
      movedTo: async (path) => this.#moves.get(`${tab.letter}/${path.normalize()}`) ?? null,
      conflictCopy: (path, bytes) => reach(() => own.conflictCopy(path, bytes)),
      setAside: (...args) => reach(() => own.setAside(...args)),
      load: (key) => reach(() => own.load(key), false),
      save: (key, value) =>
        reach(async () => {
          findRoom();
          await own.save(key, value);
        }, false),
      log: own.log,
    };
  }

  #backend(tab: Omit<Tab, 'engine'>, own: SyncBackend): SyncBackend {
    const { luck, note } = this.world;
    const reach = async <Result>(work: () => Promise<Result>): Promise<Result> => {
      await this.#answer(tab);
      if (this.isOffline) throw siteFailure(0);
      const result = await work();
      await this.#answer(tab);
      return result;
    };
    /** Contents wait in the page for their commit, and are gone with it. */
    const held = new Map<string, () => Promise<void>>();
    const bring = async ({ path, hash }: PushItem) => held.get(`${hash} ${path}`)?.();
    return {
      changes: (cursor) => reach(() => own.changes(cursor)),
      download: (head) => reach(() => own.download(head)),
      ancestor: (path, hash) => reach(() => own.ancestor(path, hash)),
      upload: async (path, hash, bytes) => {
        held.set(`${hash} ${path}`, () => own.upload(path, hash, bytes));
      },
      commit: (items) =>
        reach(async () => {
          const what = items.map(({ path, expected }) => `${path} ${expected + 1}`).join(', ');
          const isLost = luck.chance(this.losses);
          const arrives = !isLost || luck.chance(0.7);
          if (arrives) await Promise.all(items.map(bring));
          const answers = arrives ? await own.commit(items) : [];
          note(`  ${this.name}:${tab.letter} commits ${what}: ${isLost ? 'lost' : answers.join()}`);
          if (!isLost) return answers;
          if (luck.chance(0.5)) {
            this.frozenUntil = Date.now() + luck.below(luck.chance(0.1) ? 300_000 : 20_000);
          }
          throw siteFailure(0);
        }),
      subscribe: (changed) =>
        own.subscribe(() => {
          if (!this.isOffline && Date.now() >= this.frozenUntil) changed();
        }),
    };
  }
}
