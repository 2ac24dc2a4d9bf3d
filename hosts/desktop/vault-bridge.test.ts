import { mkdir, mkdtemp, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Page } from './door';
import { KnownVaults } from './known-vaults';
import { makeVaultBridge } from './vault-bridge';

let home: string;
let choice: string | null;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-home-'));
  await mkdir(join(home, '글'));
  await writeFile(join(home, '글/a.md'), 'a');
  choice = join(home, '글');
});

afterEach(() => rm(home, { recursive: true }));

const anyPage: Page = { tell: () => undefined, onGone: () => undefined };

/** The shell as it is after a start. */
function start(page = anyPage) {
  const bridge = makeVaultBridge({
    known: new KnownVaults(join(home, 'shell/vaults.json')),
    accounts: join(home, 'accounts'),
    askForFolder: async () => choice,
  });
  return (operation: string, input: Record<string, unknown> = {}) => bridge(operation, input, page);
}

test('a picked folder is known by its key only, and opens again after a start', async () => {
  const ask = start();
  expect(await ask('restore')).toBeNull();
  const record = await ask('pick');
  const { key } = Object(record);
  expect(record).toEqual({ key, name: '글' });
  expect(await ask('list', { key })).toEqual(['a.md']);
  await ask('remember', { key, name: '내 글' });
  choice = null;
  expect(await ask('pick')).toBeNull();

  const later = start();
  await expect(later('list', { key })).rejects.toThrow('열려 있지 않습니다');
  expect(await later('recent')).toMatchObject([{ key, name: '내 글', path: join(home, '글') }]);
  expect(await later('restore')).toEqual({ key, name: '내 글' });
  expect(await later('openRecent', { key })).toEqual({ key, name: '내 글' });
  await later('forgetRecent', { key });
  expect(await later('recent')).toEqual([]);
  await expect(later('openRecent', { key })).rejects.toThrow('이 폴더를 다시 선택해 주세요.');
});

test('a last folder that is gone is told, not forgotten', async () => {
  const ask = start();
  const { key } = Object(await ask('pick'));
  await ask('remember', { key, name: '글' });
  await rename(join(home, '글'), join(home, '옮긴 글'));
  await expect(start()('restore')).rejects.toThrow('볼트 폴더를 찾을 수 없습니다');
  expect(await start()('recent')).toHaveLength(1);
});

test('a page that goes while the shell begins to watch for it hears nothing more', async () => {
  const tell = vi.fn();
  let leave = () => {};
  const ask = start({ tell, onGone: (listener) => (leave = listener) });
  const { key } = Object(await ask('pick'));
  const watching = ask('watch', { key, token: '1' });
  leave();
  await watching;
  await writeFile(join(home, '글/a.md'), 'b');
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(tell).not.toHaveBeenCalled();
});

test('vaults of the account lie in the shell’s own folder', async () => {
  const ask = start();
  const owner = '0b7c3c8e-6a4e-4a53-9c54-0d2f5f1f4c11';
  const record = await ask('managed', { owner, id: 'vault_01', name: '내 볼트' });
  expect(record).toMatchObject({ name: '내 볼트', managed: true });
  for (const id of ['..', '../../글', 'short_7']) {
    await expect(ask('managed', { owner, id, name: '' })).rejects.toThrow('계정 보관함 주소');
  }
});

test('failures are sentences for the user', async () => {
  const ask = start();
  const { key } = Object(await ask('pick'));
  const long = `${'가'.repeat(200)}.md`;
  const bytes = new Uint8Array();
  await expect(ask('write', { key, path: long, bytes, expected: null })).rejects.toThrow(
    `이름이 너무 깁니다: ${long}`,
  );
  await symlink('없는 폴더', join(home, '글/링크'));
  await expect(ask('write', { key, path: '링크/b.md', bytes, expected: null })).rejects.toThrow(
    '파일이나 폴더를 찾을 수 없습니다: 링크/b.md',
  );
  await expect(ask('read', { key, path: 'a.md/b.md' })).rejects.toThrow('이름이 겹칩니다');
  await expect(ask('constructor', { key })).rejects.toThrow('지원하지 않는 보관함 요청입니다.');
  await expect(ask('read', { key })).rejects.toThrow('path');
});
