import { createHash } from 'node:crypto';

import { vi } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import type { Vault } from '../back-ends/back-end';
import type { MemoryVault } from '../back-ends/test-memory-vault';

/** Chances that a seed repeats. */
export interface Luck {
  chance(share: number): boolean;
  /** A whole number from 0 up to, but not including, `end`. */
  below(end: number): number;
  pick<Item>(items: readonly Item[]): Item | undefined;
}

export function makeLuck(seed: number): Luck {
  const next = mulberry32(seed);
  const below = (end: number) => Math.floor(next() * end);
  return { chance: (share) => next() < share, below, pick: (items) => items[below(items.length)] };
}

/** Makes timers wait for `pass`, and hashes take the same course each time. Returns the way back. */
export function stopTime(): () => void {
  const intervals = ['setInterval', 'clearInterval'] as const;
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', ...intervals, 'Date', 'performance'],
  });
  // No spy: it would keep all that it was given.
  crypto.subtle.digest = async (_name, data) => {
    const bytes = ArrayBuffer.isView(data)
      ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
      : new Uint8Array(data);
    return new Uint8Array(createHash('sha256').update(bytes).digest()).buffer;
  };
  return () => {
    Reflect.deleteProperty(crypto.subtle, 'digest');
    vi.useRealTimers();
  };
}

/** Gives pages the little that they need of a browser. Returns the way back. */
export function openBrowser(): () => void {
  const stored = new Map<string, string>();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hasFocus: () => true }));
  vi.stubGlobal('localStorage', {
    get length() {
      return stored.size;
    },
    key: (index: number) => [...stored.keys()][index] ?? null,
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => void stored.delete(key),
  });
  return () => vi.unstubAllGlobals();
}

/** Waits until that much time has passed. */
export const wait = (ms: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, ms));

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

/** Lets time pass. Between two moments at which a timer ends, all that can go on does. */
export async function pass(ms: number): Promise<void> {
  let over = false;
  setTimeout(() => {
    over = true;
  }, ms);
  // The device's database takes real time, and gets some in each of these steps.
  const step = () => {
    if (!over) setTimeout(step, 100);
  };
  step();
  await turn();
  while (!over) {
    vi.advanceTimersToNextTimer();
    await turn();
  }
}

/** How the storage behaves towards one page. */
export interface Weather {
  /** The longest wait for an answer, in ms. */
  slowness: number;
  /** The share of operations that fail, half of them after they took effect. */
  failures: number;
  /** The page is gone: nothing that it began goes on. */
  ended: boolean;
}

interface Surroundings {
  readonly luck: Luck;
  /** Whether the vault tells what other programs change. */
  readonly isWatched: boolean;
  note(text: string): void;
}

/** Some shells move a folder in one step. */
export function moveStoredFolder(storage: MemoryVault, from: string, to: string): void {
  const below = (folder: string) => storage.paths().filter((path) => path.startsWith(`${folder}/`));
  if (below(to).length > 0) throw new Error(`FILE_CHANGED: ${to}`);
  for (const path of below(from)) {
    storage.outside(to + path.slice(from.length), storage.text(path) ?? '');
    storage.outside(path, null);
  }
}

/** The stored vault as a page reaches it. */
export function vaultInWeather(
  storage: MemoryVault,
  weather: Weather,
  { luck, isWatched, note }: Surroundings,
): Vault {
  const answer = async () => {
    await wait(luck.below(weather.slowness + 1));
    if (weather.ended) throw new Error('페이지가 끝났습니다');
    if (luck.chance(weather.failures / 2)) throw new Error('저장소가 대답하지 않습니다');
  };
  const reach = async <Result>(operation: () => Promise<Result>): Promise<Result> => {
    await answer();
    const result = await operation();
    await answer();
    return result;
  };
  return {
    ...storage,
    ...(!isWatched && { watch: undefined }),
    ...(luck.chance(0.5) && {
      moveDir: (from, to) =>
        reach(async () => {
          moveStoredFolder(storage, from, to);
          note(`  ${storage.name}:${from}/ is at ${to}/`);
        }),
    }),
    list: () => reach(() => storage.list()),
    read: (path) => reach(() => storage.read(path)),
    write: (path, bytes, expected) =>
      reach(async () => {
        await storage.write(path, bytes, expected);
        note(`  ${storage.name}:${path} = ${JSON.stringify(storage.text(path))}`);
      }),
    remove: (path, expected) =>
      reach(async () => {
        await storage.remove(path, expected);
        note(`  ${storage.name}:${path} removed`);
      }),
  };
}
