import { AsyncLocalStorage } from 'node:async_hooks';

import { vi } from 'vitest';

/** A page that is loaded in a window. What runs for it ends with it. */
export interface StormPage {
  readonly id: string;
  readonly window: EventTarget;
  readonly document: EventTarget;
  isOver: boolean;
  /** Until then, by `performance.now()`, the browser lets nothing run in it: nobody has looked at it for long. */
  asleepUntil: number;
  readonly databases: Set<IDBDatabase>;
}

interface LockRequest {
  readonly page: StormPage | undefined;
  readonly name: string;
  readonly mode: LockMode;
  readonly grant: () => void;
}

type Hear = (event: { readonly data: unknown }) => void;
type LockWork = (lock: Pick<Lock, 'name' | 'mode'> | null) => unknown;

/**
 * As much of a browser as pages need, for several of them in one process. It knows for which page code runs,
 * also after a wait, and lets a page that is gone do nothing more.
 */
export class StormBrowser {
  readonly #running = new AsyncLocalStorage<StormPage | undefined>();
  readonly #pages = new Set<StormPage>();
  #storage = new Map<string, string>();
  /** The pages' storage as it is on the disk. */
  #written = new Map<string, string>();
  #held: LockRequest[] = [];
  #queue: LockRequest[] = [];
  readonly #channels = new Set<{ readonly page: StormPage | undefined; readonly hear: Hear }>();
  #count = 0;

  /** Puts the browser around all code. Returns the way back. */
  install(): () => void {
    const page = () => this.#running.getStore();
    const { setTimeout: wait, clearTimeout: stop, indexedDB } = globalThis;
    const own = {
      window: () => page()?.window,
      document: () => page()?.document,
      veskWindow: () => page()?.id,
      localStorage: () => this.#storageOf(page()),
      navigator: () => ({ onLine: true, locks: this.#locksOf(page()) }),
    };
    const before = Object.keys(own).map(
      (name) => [name, Object.getOwnPropertyDescriptor(globalThis, name)] as const,
    );
    for (const [name, get] of Object.entries(own)) {
      Object.defineProperty(globalThis, name, {
        get,
        set(_value) {},
        configurable: true,
      });
    }
    const stopped = new WeakSet<object>();
    vi.stubGlobal('setTimeout', (work: () => void, ms?: number) => {
      const owner = page();
      const tell = () => {
        if (owner?.isOver || stopped.has(timer)) return;
        const sleep = (owner?.asleepUntil ?? 0) - performance.now();
        if (sleep > 0) wait(tell, sleep);
        else this.#running.run(owner, work);
      };
      const timer = wait(tell, ms);
      return timer;
    });
    vi.stubGlobal('clearTimeout', (timer?: ReturnType<typeof wait> | null) => {
      if (timer instanceof Object) stopped.add(timer);
      stop(timer ?? undefined);
    });
    vi.stubGlobal('BroadcastChannel', this.#channelType());
    vi.stubGlobal('indexedDB', {
      open: (...args: Parameters<IDBFactory['open']>) => {
        const owner = page();
        if (owner?.isOver) throw new Error('페이지가 끝났습니다');
        const request = indexedDB.open(...args);
        request.addEventListener('success', () => owner?.databases.add(request.result));
        return request;
      },
    });
    return () => {
      // Each one that is left slows down all that waits for anything.
      this.#running.disable();
      vi.unstubAllGlobals();
      for (const [name, property] of before) {
        if (property) Object.defineProperty(globalThis, name, property);
        else Reflect.deleteProperty(globalThis, name);
      }
    };
  }

  openPage(): StormPage {
    const page = {
      id: `w${++this.#count}`,
      window: new EventTarget(),
      document: Object.assign(new EventTarget(), { hasFocus: () => true }),
      isOver: false,
      asleepUntil: 0,
      databases: new Set<IDBDatabase>(),
    };
    this.#pages.add(page);
    return page;
  }

  /** Runs code of a page, or with undefined what goes on whatever becomes of the pages. */
  run<Result>(page: StormPage | undefined, work: () => Result): Result {
    return this.#running.run(page, work);
  }

  /** The page is gone at once, and nobody has told it. */
  endPage(page: StormPage): void {
    page.isOver = true;
    this.#pages.delete(page);
    for (const database of page.databases) database.close();
    this.#held = this.#held.filter((lock) => lock.page !== page);
    this.#queue = this.#queue.filter((lock) => lock.page !== page);
    this.#grantLocks();
  }

  /** From time to time, the pages' storage is written to the disk. */
  writeStorage(): void {
    this.#written = new Map(this.#storage);
  }

  kill(): void {
    for (const page of this.#pages) this.endPage(page);
    this.#storage = new Map(this.#written);
  }

  #storageOf(page: StormPage | undefined) {
    const storage = this.#storage;
    return {
      get length() {
        return storage.size;
      },
      key: (index: number) => [...storage.keys()][index] ?? null,
      getItem: (key: string) => storage.get(key) ?? null,
      setItem(key: string, text: string) {
        if (!page?.isOver) storage.set(key, text);
      },
      removeItem(key: string) {
        if (!page?.isOver) storage.delete(key);
      },
    };
  }

  #locksOf(page: StormPage | undefined) {
    const request = (
      name: string,
      ...rest: readonly [LockOptions, LockWork] | readonly [LockWork]
    ) =>
      new Promise((resolve, reject) => {
        if (page?.isOver) return;
        const [options, work] = rest.length === 2 ? rest : [{}, rest[0]];
        const { mode = 'exclusive', ifAvailable = false, signal } = options;
        const release = () => {
          this.#held = this.#held.filter((lock) => lock !== entry);
          this.#grantLocks();
        };
        const grant = () =>
          this.run(page, () => {
            Promise.resolve({ name, mode }).then(work).finally(release).then(resolve, reject);
          });
        const entry: LockRequest = { page, name, mode, grant };
        if (ifAvailable && !this.#isFree(entry)) {
          resolve(work(null));
          return;
        }
        signal?.addEventListener('abort', () => {
          if (!this.#queue.includes(entry)) return;
          this.#queue = this.#queue.filter((lock) => lock !== entry);
          reject(signal.reason);
        });
        this.#queue.push(entry);
        this.#grantLocks();
      });
    return { request, query: async () => ({ held: this.#held.map(({ name }) => ({ name })) }) };
  }

  /** Whether nobody holds the lock in a way that stands against the request, or asked for it earlier. */
  #isFree(request: LockRequest): boolean {
    const isAgainst = ({ name, mode }: LockRequest) =>
      name === request.name && (mode === 'exclusive' || request.mode === 'exclusive');
    const first = this.#queue.find(({ name }) => name === request.name) ?? request;
    return first === request && !this.#held.some(isAgainst);
  }

  #grantLocks(): void {
    for (const request of this.#queue) {
      if (!this.#isFree(request)) continue;
      this.#queue = this.#queue.filter((other) => other !== request);
      this.#held.push(request);
      request.grant();
    }
  }

  #channelType() {
    const [channels, running] = [this.#channels, this.#running];
    return class {
      readonly #entry: { page: StormPage | undefined; hear: Hear } = {
        page: running.getStore(),
        hear: () => undefined,
      };
      constructor() {
        channels.add(this.#entry);
      }
      addEventListener(_type: string, hear: Hear): void {
        this.#entry.hear = hear;
      }
      postMessage(data: unknown): void {
        for (const { page, hear } of channels) {
          if (page === this.#entry.page || page?.isOver) continue;
          setImmediate(() => running.run(page, () => setTimeout(() => hear({ data }), 0)));
        }
      }
      close(): void {
        channels.delete(this.#entry);
      }
    };
  }
}
