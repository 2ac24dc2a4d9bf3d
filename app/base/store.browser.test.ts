import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createStore, type Store } from './store';

const key = 'test-store-v1';

interface Choices {
  readonly accent: string;
  readonly size: number;
  readonly byVault: Readonly<Record<string, readonly string[]>>;
}
const initial: Choices = { accent: 'ember', size: 16, byVault: {} };

/** What a window of the browser makes when it loads. */
const openWindow = (): Store<Choices> => createStore(initial, { key });
const saved = () => localStorage.getItem(key);
const afterSaving = () => vi.advanceTimersByTime(150);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  localStorage.removeItem(key);
});

test('a burst of changes is saved once, and at once when the page may end', () => {
  const write = vi.spyOn(Storage.prototype, 'setItem');
  const store = openWindow();
  const listener = vi.fn();
  store.subscribe(listener);
  store.set((value) => value);
  afterSaving();
  expect(listener).not.toHaveBeenCalled();
  for (let size = 1; size <= 10; size++) store.set((value) => ({ ...value, size }));
  vi.advanceTimersByTime(149);
  expect(write).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(write.mock.calls).toEqual([[key, JSON.stringify({ ...initial, size: 10 })]]);
  expect(listener).toHaveBeenCalledTimes(10);

  store.set((value) => ({ ...value, accent: 'blue' }));
  window.dispatchEvent(new Event('pagehide'));
  expect(openWindow().get()).toEqual({ ...initial, size: 10, accent: 'blue' });
  afterSaving();
  expect(write).toHaveBeenCalledTimes(2);
});

test.each([
  ['{"size": 20}', { ...initial, size: 20 }],
  ['no json', initial],
  ['', initial],
])('%j is restored as far as it can be', (text, value) => {
  localStorage.setItem(key, text);
  expect(openWindow().get()).toEqual(value);
});

test('a value that can not be restored begins anew', () => {
  localStorage.setItem(key, '{"size": 20}');
  const restore = () => {
    throw new Error('unreadable');
  };
  expect(createStore(initial, { key, restore }).get()).toBe(initial);
});

test('of two windows, neither takes back what the other one changed', () => {
  const first = openWindow();
  const second = openWindow();
  first.set((value) => ({ ...value, accent: 'blue', byVault: { a: ['1'] } }));
  afterSaving();
  second.set((value) => ({ ...value, size: 20, byVault: { b: ['2'] } }));
  afterSaving();
  first.set(({ accent, size }) => ({ accent, size, byVault: { c: ['3'] } }));
  afterSaving();
  expect(openWindow().get()).toEqual({
    accent: 'blue',
    size: 20,
    byVault: { b: ['2'], c: ['3'] },
  });
  // What both changed is the later one's.
  second.set((value) => ({ ...value, accent: 'rose' }));
  afterSaving();
  expect(openWindow().get().accent).toBe('rose');
});

test('a window beside the main one reads what is saved, and saves nothing', () => {
  localStorage.setItem(key, '{"size": 20}');
  vi.stubGlobal('veskDesktop', { view: { kind: 'tab' } });
  const store = openWindow();
  store.set((value) => ({ ...value, size: value.size + 1 }));
  afterSaving();
  expect(store.get().size).toBe(21);
  expect(saved()).toBe('{"size": 20}');
});
