import { afterEach, expect, test, vi } from 'vitest';

import { shellStore } from '~/workspace/shell-state';

import { runShortcut } from './shortcuts';

const before = shellStore.get();
afterEach(() => shellStore.set(before));

const press = (code: string, key: string, { shiftKey = false } = {}) => {
  const toggleSearch = vi.fn<() => void>();
  const taken = runShortcut({ code, key, shiftKey }, toggleSearch);
  return { taken, searched: toggleSearch.mock.calls.length > 0 };
};

test('letters work in either case, and while the keyboard writes Hangul', () => {
  for (const key of ['k', 'K', 'ㅏ']) {
    expect(press('KeyK', key)).toEqual({ taken: true, searched: true });
  }
});

test('with Shift, letters belong to the editor and the browser', () => {
  for (const [code, key] of [
    ['KeyK', 'K'],
    ['KeyK', 'ㅏ'],
    ['KeyW', 'W'],
  ] as const) {
    expect(press(code, key, { shiftKey: true })).toEqual({ taken: false, searched: false });
  }
});

test('without a tab, closing still keeps the browser from closing the page; splitting leaves the key alone', () => {
  expect(press('KeyW', 'w').taken).toBe(true);
  expect(press('Backslash', '\\').taken).toBe(false);
});

test('a key folds the right sidebar', () => {
  expect(press('KeyJ', 'j').taken).toBe(true);
  expect(shellStore.get().rightOpen).toBe(!before.rightOpen);
});
