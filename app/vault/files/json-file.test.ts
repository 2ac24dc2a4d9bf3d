import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import {
  makeMemoryVault,
  type MemoryVault,
  type MemoryVaultOptions,
} from '../back-ends/test-memory-vault';
import { onAppChange, tellExternalChange } from '../changes';
import { beginSession, endSession, vaultState } from '../session';
import { startJsonFiles, vaultJsonStore } from './json-file';

const path = '.vesk/data/words.json';
const list = vaultJsonStore<readonly string[]>(
  path,
  (json) => (json as readonly string[]).map(String),
  [],
);
const add = (word: string) => (words: readonly string[]) => [...words, word];

let stop: () => void;
beforeEach(() => {
  stop = startJsonFiles();
});
afterEach(() => {
  stop();
  endSession();
});

function openVault(options: MemoryVaultOptions): MemoryVault {
  const vault = makeMemoryVault(options);
  beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  return vault;
}

test('the store follows the file, and the file the store', async () => {
  const vault = openVault({ files: { [path]: '["하나"]' } });
  await vi.waitFor(() => expect(list.store.get()).toEqual(['하나']));
  const heard = vi.fn();
  const stopHearing = onAppChange(heard);
  const written = list.update(add('둘'));
  expect(list.store.get()).toEqual(['하나', '둘']);
  await written;
  stopHearing();
  expect(vault.text(path)).toBe('[\n  "하나",\n  "둘"\n]\n');
  expect(heard).not.toHaveBeenCalled();

  vault.outside(path, '["셋"]');
  tellExternalChange(['other.json']);
  tellExternalChange([path]);
  await vi.waitFor(() => expect(list.store.get()).toEqual(['셋']));
});

test('of changes that overlap, by others too, none is lost', async () => {
  const vault = openVault({ files: { [path]: '["하나"]' } });
  await vi.waitFor(() => expect(list.store.get()).toEqual(['하나']));
  vault.outside(path, '["하나", "남의 것"]');
  await Promise.all(['둘', '셋', '넷'].map((word) => list.update(add(word))));
  const all = ['하나', '남의 것', '둘', '셋', '넷'];
  expect(JSON.parse(vault.text(path) ?? '')).toEqual(all);
  expect(list.store.get()).toEqual(all);
});

test.each(['[1, 2', '{"no": "list"}', new Uint8Array([0x22, 0xc7, 0xcf, 0x22])])(
  'a file that can not be read is kept in the trash once, before another one takes its place',
  async (broken) => {
    const vault = openVault({ files: { [path]: broken, [`.trash/${path}`]: '' } });
    const original = await vault.read(path);
    await list.update(add('새것'));
    expect(JSON.parse(vault.text(path) ?? '')).toEqual(['새것']);
    expect(await vault.read('.trash/.vesk/data/words 2.json')).toEqual(original);

    const paths = vault.paths();
    await list.update(add('더'));
    expect(JSON.parse(vault.text(path) ?? '')).toEqual(['새것', '더']);
    expect(vault.paths()).toEqual(paths);
  },
);

test('nothing of one vault comes into the next', async () => {
  let answer: (() => void) | undefined;
  const before = () => new Promise<void>((resolve) => (answer = resolve));
  const first = openVault({ key: 'a', files: { [path]: '["a"]' }, before });
  const refused = expect(list.update(add('늦은 것'))).rejects.toThrow('볼트가 열려 있지 않습니다');
  await vi.waitFor(() => expect(answer).toBeDefined());
  // Not even when something is written before the next one shows.
  const second = makeMemoryVault({ key: 'b' });
  beginSession(second);
  await list.update(add('b'));
  answer?.();
  await refused;
  expect(list.store.get()).toEqual(['b']);
  expect(JSON.parse(first.text(path) ?? '')).toEqual(['a']);
  expect(JSON.parse(second.text(path) ?? '')).toEqual(['b']);
});

test('a failed write reaches who asked, and maps are written as objects', async () => {
  const order = vaultJsonStore<ReadonlyMap<string, number>>(
    '.vesk/order.json',
    () => new Map(),
    new Map(),
  );
  let isFull = true;
  const vault = openVault({
    before: async (operation) => {
      if (isFull && operation === 'write') throw new Error('디스크가 가득 찼습니다');
    },
  });
  await expect(order.update(() => new Map([['__proto__', 1]]))).rejects.toThrow('가득');
  isFull = false;
  await order.update((map) => new Map(map).set('a', 2));
  expect(vault.text('.vesk/order.json')).toBe('{\n  "__proto__": 1,\n  "a": 2\n}\n');
});

test.each([
  [3, undefined],
  [4, '계속 엇갈린다'],
])('a change meets %i changes by others on its way', async (others, failure) => {
  let left = others;
  const vault: MemoryVault = openVault({
    files: { [path]: '[]' },
    before: async (operation) => {
      if (operation !== 'write' || left === 0) return;
      vault.outside(path, JSON.stringify([`남의 것 ${left}`]));
      left -= 1;
    },
  });
  const written = list.update(add('내 것'));
  await (failure ? expect(written).rejects.toThrow(failure) : written);
  expect(JSON.parse(vault.text(path) ?? '')).toEqual(['남의 것 1', ...(failure ? [] : ['내 것'])]);
});
