import { isFileChanged } from '~/base/error-text';
import { noAnswer } from '~/base/no-answer';

import type { Vault } from '../back-ends/back-end';
import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import type { StormBrowser, StormPage } from './storm-browser';
import { wait, type Luck } from './storm-weather';
import type { TypingAccount } from './typing-account';

/** The two vaults have scrolls of the same names. */
export type Letter = 'a' | 'b';

/** One run of the program that keeps the folders for all windows. */
interface Host {
  readonly run: string;
  isUp: boolean;
  /** The saves that reached their files. */
  readonly written: Map<string, Set<number>>;
}

interface Surroundings {
  readonly luck: Luck;
  readonly browser: StormBrowser;
  readonly account: TypingAccount;
  note(text: string): void;
}

const never = new Promise<never>(() => undefined);

/** Where the vaults lie: with a host that outlives the windows, or in folders that each page writes itself. */
export class TypingPlaces {
  readonly #world: Surroundings;
  readonly #storages: Readonly<Record<Letter, MemoryVault>>;
  readonly hasHost: boolean;
  #host: Host;
  isFull = false;
  /** The longest that a request is on its way, and as long again its answer, in ms. */
  slowness = 20;
  /** What each window has sent and is not done. */
  readonly #sent = new Map<string, Set<Promise<unknown>>>();
  /** Saves that took effect and of which the page never heard. */
  readonly #unheard = new Set<{
    readonly host: Host;
    readonly before: string;
    readonly text: string;
  }>();
  readonly #watching = new Set<{
    readonly page: StormPage;
    readonly letter: Letter;
    readonly changed: (paths: readonly string[]) => void;
  }>();

  constructor(world: Surroundings, seed: number) {
    this.#world = world;
    this.hasHost = world.luck.chance(0.6);
    world.account.isWatched = this.hasHost;
    this.#host = { run: 'run 1', isUp: true, written: new Map() };
    const storage = (letter: Letter) =>
      makeMemoryVault({
        name: letter,
        key: `${seed}${letter}`,
        files: { '가.md': `${letter}1\n\n${letter}2`, '나.md': `${letter}3\n${letter}4\n` },
      });
    this.#storages = { a: storage('a'), b: storage('b') };
    for (const [place, text] of this.files()) {
      for (const line of text.split('\n')) world.account.write(line, place);
    }
  }

  get isUp(): boolean {
    return this.#host.isUp;
  }

  breakHost(): void {
    if (this.hasHost) this.#host.isUp = false;
  }

  startHost(): void {
    if (this.#host.isUp) return;
    const run = `run ${this.#world.luck.below(1e9)}`;
    this.#host = { run, isUp: true, written: new Map() };
  }

  /** Where nobody noted whether a save arrived, what it changed may come back after others took it away. */
  letUnheardDiffer(): void {
    for (const { host, before, text } of this.#unheard) {
      if (!this.hasHost || !host.isUp) this.#world.account.letDiffer(before, text);
    }
  }

  /** All scrolls by their places: "a:가.md". */
  files(): ReadonlyMap<string, string> {
    const files = new Map<string, string>();
    for (const [letter, storage] of Object.entries(this.#storages)) {
      for (const path of storage.paths().filter((name) => !name.startsWith('.'))) {
        files.set(`${letter}:${path}`, storage.text(path) ?? '');
      }
    }
    return files;
  }

  text(letter: Letter, path: string): string | undefined {
    return this.#storages[letter].text(path);
  }

  /** Another program changes a file, or removes it. */
  change(letter: Letter, path: string, text: string | null): void {
    const before = this.text(letter, path);
    this.#storages[letter].outside(path, text);
    this.#noteChange(letter, path, before);
  }

  /** Tells what changed to all who watch, but for the page that did it. */
  #noteChange(letter: Letter, path: string, before: string | undefined, by?: StormPage): void {
    const { browser, luck, account, note } = this.#world;
    const place = `${letter}:${path}`;
    const text = this.text(letter, path);
    if (by) note(`  ${place} ${text === undefined ? 'removed' : JSON.stringify(text)} by ${by.id}`);
    account.noteFile({ place, before, text, by: by?.id, files: this.files() });
    for (const entry of this.#watching) {
      if (entry.letter !== letter || entry.page === by || entry.page.isOver) continue;
      browser.run(entry.page, () => setTimeout(() => entry.changed([path]), luck.below(100)));
    }
  }

  /** A vault as a page reaches it. */
  vaultFor(page: StormPage, letter: Letter): Vault {
    const storage = this.#storages[letter];
    const reach = <Result>(work: () => Promise<Result>) => this.#reach(page, work);
    const change = async (path: string, work: () => Promise<void>) => {
      const before = storage.text(path);
      await work();
      this.#noteChange(letter, path, before, page);
    };
    return {
      ...storage,
      watch: undefined,
      stat: undefined,
      endsWithPage: !this.hasHost,
      list: () => reach(() => storage.list()),
      hasUnlisted: (folder) => reach(() => storage.hasUnlisted(folder)),
      read: (path) => reach(() => storage.read(path)),
      write: async (path, bytes, expected, save) => {
        const unheard = await reach(async () => {
          if (this.isFull) throw new Error('디스크가 가득 찼습니다');
          const host = this.#host;
          const before = storage.text(path) ?? '';
          await change(path, () => storage.write(path, bytes, expected));
          if (expected === null) this.#noteCopy(letter, path);
          if (save)
            host.written.set(
              save.window,
              (host.written.get(save.window) ?? new Set()).add(save.number),
            );
          const saved = { host, before, text: storage.text(path) ?? '' };
          this.#unheard.add(saved);
          return saved;
        });
        this.#unheard.delete(unheard);
      },
      remove: (path, expected) => reach(() => change(path, () => storage.remove(path, expected))),
      ...(this.hasHost && {
        watch: async (changed) => {
          const entry = { page, letter, changed };
          this.#watching.add(entry);
          return () => void this.#watching.delete(entry);
        },
        saveLog: {
          run: () => this.#host.run,
          written: async (window) => {
            await Promise.allSettled([...(this.#sent.get(window) ?? [])]);
            const { run, isUp, written } = this.#host;
            if (!isUp) throw new Error('Vesk 프로그램이 꺼져 있습니다');
            return { run, numbers: new Set(written.get(window)) };
          },
        },
        moveFile: (from, to) =>
          reach(async () => {
            const bytes = await storage.read(from);
            if (!bytes) throw new Error(`파일이 없습니다: ${from}`);
            await change(to, () => storage.write(to, bytes, null));
            await change(from, async () => storage.outside(from, null));
          }),
      }),
    };
  }

  /** Of a conflict copy, nobody could tell whether its text had been in the file. */
  #noteCopy(letter: Letter, path: string): void {
    const original = path.replace(/ \(충돌 [^()]*\)/, '');
    if (original === path) return;
    this.#world.account.letDiffer(this.text(letter, path) ?? '', this.text(letter, original) ?? '');
  }

  async #reach<Result>(page: StormPage, work: () => Promise<Result>): Promise<Result> {
    if (page.isOver) return never;
    const { browser, luck } = this.#world;
    const host = this.#host;
    if (!host.isUp) throw new Error('Vesk 프로그램이 꺼져 있습니다');
    const pass = async () => {
      await wait(luck.below(this.slowness + 1));
      if (!host.isUp) throw noAnswer('연결이 끊겼습니다');
    };
    const request = async () => {
      await pass();
      const result = await work();
      // What is answered in vain may be a refusal, too.
      if (this.hasHost && luck.chance(0.02)) throw noAnswer('연결이 끊겼습니다');
      return result;
    };
    // A host goes on with what was sent, whatever becomes of the page.
    const sent = browser.run(this.hasHost ? undefined : page, request);
    const all = this.#sent.get(page.id) ?? new Set();
    this.#sent.set(page.id, all.add(sent));
    try {
      return await sent;
    } catch (error) {
      if (isFileChanged(error)) this.#world.note(`  ${page.id} finds another text`);
      throw error;
    } finally {
      all.delete(sent);
      while (performance.now() < page.asleepUntil) await wait(page.asleepUntil - performance.now());
      if (page.isOver) await never;
    }
  }
}
