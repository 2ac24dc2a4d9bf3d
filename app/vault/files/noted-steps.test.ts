import 'fake-indexeddb/auto';
import { afterAll, afterEach, expect, test } from 'vitest';

import { localScan } from '~/base/device-database';

import type { Vault } from '../back-ends/back-end';
import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import { withoutCase } from '../back-ends/test-without-case';
import { renameFolder } from '../scrolls/scroll-actions';
import { beginSession, endSession, openSession } from '../session';
import { showFileList } from './file-list';
import { moveFile, moveVaultFolder, startMoves } from './moves';
import { finishNotedSteps } from './noted-steps';

afterAll(startMoves());
afterEach(() => {
  endSession();
  globalThis.veskWindow = undefined;
});

type Operation = 'list' | 'read' | 'write' | 'remove';
/** Without a path, the first such operation. */
type Ending = readonly [operation: Operation, path?: string];
type Files = Readonly<Record<string, string>>;

/** Case counts on the one, and not on the other. */
const disks: readonly ((vault: Vault) => Vault)[] = [(vault) => vault, withoutCase];

/** Moves files in a window that ends when it is about to do this. */
async function endAmid(
  files: Files,
  move: () => Promise<unknown>,
  [operation, path]: Ending,
  disk = withoutCase,
): Promise<MemoryVault> {
  globalThis.veskWindow = crypto.randomUUID();
  const key = crypto.randomUUID();
  let isOver = false;
  let end = () => {};
  const over = new Promise<void>((resolve) => (end = resolve));
  const vault = makeMemoryVault({
    key,
    files,
    async before(now, place) {
      isOver ||= now === operation && place === (path ?? place);
      if (!isOver) return;
      end();
      await new Promise(() => undefined);
    },
  });
  showFileList(beginSession(disk(vault)), Object.keys(files));
  void move();
  await over;
  endSession();
  globalThis.veskWindow = undefined;
  return makeMemoryVault({
    key,
    files: Object.fromEntries(vault.paths().map((place) => [place, vault.text(place) ?? ''])),
  });
}

/** What the next window finds once it has finished the move, on either disk. */
async function findFinished(files: Files, move: () => Promise<unknown>, ending: Ending) {
  const found: (readonly string[])[] = [];
  for (const disk of disks) {
    const vault = await endAmid(files, move, ending, disk);
    beginSession(disk(vault));
    await finishNotedSteps(openSession());
    expect(await localScan(`step:${vault.key}`)).toEqual([]);
    found.push(vault.paths());
  }
  return found;
}

test.each<[string, Ending, readonly string[]]>([
  ['b.md', ['write', 'b.md'], ['a.md']],
  ['b.md', ['remove', 'a.md'], ['b.md']],
  ['A.md', ['remove', 'a.md'], ['A.md']],
  ['A.md', ['write', 'A.md'], ['A.md']],
  ['A.md', ['remove', 'a (이름 바꾸는 중).md'], ['A.md']],
])('a move to %s that ended before %j leaves %j', async (to, ending, left) => {
  const found = await findFinished({ 'a.md': '글' }, () => moveFile('a.md', to), ending);
  expect(found).toEqual([left, left]);
});

test.each<[string, Ending, string]>([
  ['B', ['remove', 'A/2.md'], 'B'],
  ['B', ['write'], 'A'],
  ['a', ['write', 'a/2.md'], 'a'],
  ['.trash/A', ['remove', 'A/3.md'], '.trash/A'],
])('a folder on its way to %s that ended before %j is whole in %s', async (to, ending, place) => {
  const names = ['1.md', '2.md', '3.md', '안/4.md'];
  const files = Object.fromEntries(names.map((name) => [`A/${name}`, name]));
  const found = await findFinished(files, () => moveVaultFolder('A', to), ending);
  const whole = names.map((name) => `${place}/${name}`);
  expect(found).toEqual([whole, whole]);
});

test('a project whose folder was on its way to a new name is one afterwards', async () => {
  const files = { 'Project/집/집.md': '집', 'Project/집/창.md': '창' };
  const rename = () => renameFolder('Project/집', '새 집');
  const found = await findFinished(files, rename, ['remove', 'Project/집/창.md']);
  const whole = ['Project/새 집/새 집.md', 'Project/새 집/창.md'];
  expect(found).toEqual([whole, whole]);
});

test('two files stay two once somebody has written in one of them', async () => {
  const move = () => moveFile('a.md', 'b.md');
  const vault = await endAmid({ 'a.md': '글' }, move, ['remove', 'a.md']);
  vault.outside('b.md', '글과 더');
  beginSession(vault);
  await finishNotedSteps(openSession());
  expect(vault.paths()).toEqual(['a.md', 'b.md']);
});
