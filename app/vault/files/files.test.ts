import 'fake-indexeddb/auto';

import { afterEach, expect, test, vi } from 'vitest';

import { encodeUtf8, sha256Hex } from '~/base/bytes';

import { makeMemoryVault } from '../back-ends/test-memory-vault';
import { onAppChange, onBeforeChange, onSilentWrite } from '../changes';
import { beginSession, endSession, openSession, vaultState } from '../session';
import { rememberedFileList, rememberFileList, showFileList } from './file-list';
import { loadModifiedTimes, modifiedTimes, refreshKnownTimes } from './file-times';
import { readVaultText, writeVaultBytes, writeVaultText } from './files';

const stops: (() => void)[] = [];

afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  vi.restoreAllMocks();
  endSession();
});

async function open(files: Readonly<Record<string, string | Uint8Array>>) {
  const vault = makeMemoryVault({ files });
  showFileList(beginSession(vault), await vault.list());
  return vault;
}

test('a written text is told after it is stored, a data file only to those who ask', async () => {
  const vault = await open({ 'b.md': '' });
  const console = vi.spyOn(globalThis.console, 'error').mockImplementation(() => undefined);
  const heard: unknown[] = [];
  stops.push(
    onBeforeChange(async () => {
      throw new Error('넘어진 기록');
    }),
    onBeforeChange(async (paths) => void heard.push('before', paths, vault.text('a.md'))),
    onAppChange(() => {
      throw new Error('넘어진 듣는 이');
    }),
    onAppChange((paths) => heard.push('change', paths, vault.text('a.md'))),
    onSilentWrite((path) => heard.push('silent', path)),
  );
  const hash = await writeVaultText('a.md', '글', null);
  expect(hash).toBe(await sha256Hex(encodeUtf8('글')));
  expect(heard.splice(0)).toEqual(['before', ['a.md'], undefined, 'change', ['a.md'], '글']);
  expect(vaultState.get().files).toEqual(['a.md', 'b.md']);
  expect(console).toHaveBeenCalledTimes(2);

  await expect(writeVaultText('a.md', '새 글', null)).rejects.toThrow('FILE_CHANGED: a.md');
  expect(heard.splice(0)).toEqual(['before', ['a.md'], '글']);
  await writeVaultBytes('.vesk/data/a.json', encodeUtf8('{}'), null);
  expect(heard).toEqual(['silent', '.vesk/data/a.json']);
  expect(vaultState.get().files).toEqual(['a.md', 'b.md']);
});

test('a file in an older encoding can be read, but no text takes its place', async () => {
  const korean = Uint8Array.of(0xb1, 0xdb);
  const vault = await open({ 'a.md': korean });
  const found = await readVaultText('a.md');
  expect(found?.damaged).toBe(true);
  await expect(writeVaultText('a.md', '글', found?.hash ?? null)).rejects.toThrow('UTF-8');
  expect(await vault.read('a.md')).toEqual(korean);
});

test('a full vault takes no file more, since it would not open again', async () => {
  const scrolls = Array.from({ length: 49_999 }, (_, index) => `${index}.md`);
  await open({});
  showFileList(openSession(), ['.vesk/data/a.json', ...scrolls.sort()]);
  const hash = await writeVaultText('글.md', '', null);
  await expect(writeVaultText('새 글.md', '', null)).rejects.toThrow('최대 50,000개 파일');
  await writeVaultText('글.md', '더', hash);
});

test('the list is remembered with what was added last', async () => {
  await open({ 'a.md': '' });
  await writeVaultText('b.md', '', null);
  rememberFileList();
  const session = openSession();
  expect(await rememberedFileList(session)).toEqual(['a.md', 'b.md']);
});

const known = (...paths: readonly string[]) =>
  paths.map((path) => modifiedTimes.get().get(path) !== undefined);

test('times are fetched once, and no more after a failure until another vault opens', async () => {
  const vault = await open({ 'a.md': '', 'b.md': '' });
  const stat = vi.spyOn(vault, 'stat');
  await Promise.all([loadModifiedTimes(['a.md']), loadModifiedTimes(['a.md'])]);
  await refreshKnownTimes(['a.md', 'b.md']);
  expect(stat.mock.calls).toEqual([[['a.md']], [['a.md']]]);
  expect(known('a.md', 'b.md')).toEqual([true, false]);

  stat.mockRejectedValueOnce(new Error('끊어졌습니다'));
  await loadModifiedTimes(['b.md']);
  await loadModifiedTimes(['b.md']);
  expect(stat).toHaveBeenCalledTimes(3);

  const other = await open({ 'b.md': '' });
  await loadModifiedTimes(['b.md']);
  expect(known('a.md', 'b.md')).toEqual([false, true]);
  expect(other.paths()).toEqual(['b.md']);
});
