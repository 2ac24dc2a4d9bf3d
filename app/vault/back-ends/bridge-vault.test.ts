import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { VaultNotice } from '~/base/desktop-door';

import { makeBridgeVault } from './bridge-vault';

const request = vi.fn<(operation: string, input?: object) => Promise<unknown>>();
const listeners = new Set<(notice: VaultNotice) => void>();

beforeEach(() => {
  request.mockReset();
  listeners.clear();
  globalThis.veskVault = {
    request,
    onChange(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
});

afterEach(() => {
  globalThis.veskVault = undefined;
  globalThis.veskDesktop = undefined;
  globalThis.veskMobile = undefined;
});

const record = { key: 'k', name: '서재', managed: true };

test('every request names the vault, and a conflict is still one behind the shell’s bridge', async () => {
  const vault = makeBridgeVault(record);
  expect(vault).toMatchObject(record);
  const failure = "Error invoking remote method 'vault:write': Error: FILE_CHANGED: a.md";
  request.mockRejectedValue(new Error(failure));
  const bytes = new Uint8Array(3);
  await expect(vault.write('a.md', bytes, null)).rejects.toThrow(/^FILE_CHANGED: a\.md$/);
  expect(request).toHaveBeenCalledWith('write', { key: 'k', path: 'a.md', bytes, expected: null });
});

test('a shell that notes saves tells which it knows, and which run of it says so', async () => {
  expect(makeBridgeVault(record).saveLog).toBeUndefined();
  globalThis.veskVault = { request, run: () => 'second' };
  const vault = makeBridgeVault(record);
  await vault.write('a.md', new Uint8Array(), null, { window: 'w', number: 3 });
  expect(request.mock.calls[0]?.[1]).toMatchObject({ save: { window: 'w', number: 3 } });
  request.mockResolvedValue([3]);
  expect(await vault.saveLog?.written('w')).toEqual({ run: 'second', numbers: new Set([3]) });
});

test('a bad path goes nowhere', async () => {
  const vault = makeBridgeVault(record);
  await expect(vault.read('../a.md')).rejects.toThrow('올바른 상대 경로');
  await expect(vault.stat?.(['a.md', '/b.md'])).rejects.toThrow('올바른 상대 경로');
  expect(request).not.toHaveBeenCalled();
});

test('answers of the wrong kind are failures, not empty vaults', async () => {
  const vault = makeBridgeVault(record);
  request.mockResolvedValue({});
  await expect(vault.list()).rejects.toThrow('파일 목록');
  await expect(vault.read('a.md')).rejects.toThrow('a.md');
  request.mockResolvedValue({ 'a.md': 5, 'b.md': 'soon', __proto__: null });
  expect([...((await vault.stat?.(['a.md', 'b.md'])) ?? [])]).toEqual([['a.md', 5]]);
  for (const answer of [null, 'k', { key: 1, name: '' }]) {
    expect(() => makeBridgeVault(answer)).toThrow('볼트 정보를 읽을 수 없습니다');
  }
});

test('each shell offers what it can do', () => {
  const abilities = () => {
    const vault = makeBridgeVault(record);
    return ['reveal', 'moveFile', 'hashes', 'watch'].map((ability) => ability in vault);
  };
  expect(abilities()).toEqual([false, false, false, true]);
  globalThis.veskMobile = { request };
  expect(abilities()).toEqual([false, false, true, true]);
  globalThis.veskMobile = undefined;
  globalThis.veskDesktop = { ready: vi.fn(), close: vi.fn() };
  expect(abilities()).toEqual([true, true, false, true]);
});

test('only notices of its own watch reach the one who watches, until it stops', async () => {
  const changed = vi.fn();
  const stop = await makeBridgeVault(record).watch?.(changed);
  const { token } = Object(request.mock.calls[0]?.[1]);
  const tell = (notice: VaultNotice) => listeners.forEach((listener) => listener(notice));
  tell({ key: 'k', token: 'other', paths: ['a.md'] });
  tell({ key: 'other', token, paths: ['a.md'] });
  tell({ key: 'k', token, paths: ['b.md'] });
  tell({ key: 'k', token });
  expect(changed.mock.calls).toEqual([[['b.md']], [null]]);

  request.mockRejectedValue(new Error('gone'));
  stop?.();
  expect(request).toHaveBeenLastCalledWith('unwatch', { key: 'k', token });
  expect(listeners.size).toBe(0);
  await expect(makeBridgeVault(record).watch?.(changed)).rejects.toThrow('gone');
  expect(listeners.size).toBe(0);
});
