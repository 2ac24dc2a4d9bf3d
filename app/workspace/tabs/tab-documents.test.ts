import { afterEach, beforeEach, expect, test } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { docsInMemory, editDoc, openDoc, startDocuments } from '~/vault/documents/documents';
import { relistVault } from '~/vault/files/file-list';
import { moveFile } from '~/vault/files/moves';
import { beginSession, endSession, vaultState } from '~/vault/session';

import { startTabDocuments } from './tab-documents';
import { focusedGroup } from './tab-layout';
import { closeTab, currentLayout, openTab, tabLayoutStore } from './tabs';

const journal = 'Archive/Journal/2031/02/2031-02-03.md';
const stops: (() => void)[] = [];

beforeEach(() => {
  stops.push(startDocuments(), startTabDocuments());
});

afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  endSession();
  tabLayoutStore.set({ byVault: {} });
});

async function open(...paths: readonly string[]): Promise<MemoryVault> {
  const vault = makeMemoryVault({ files: { 'a.md': 'a', 'b.md': 'b', 'c.md': 'c' } });
  beginSession(vault);
  await relistVault();
  for (const path of paths) openTab(path, undefined, { newTab: true });
  return vault;
}

const openTabs = () => focusedGroup(currentLayout()).open;

test('tabs of missing files close, but no unsaved text and no journal that is still to be begun', async () => {
  const vault = await open('a.md', 'b.md', 'c.md', journal);
  await openDoc('b.md');
  editDoc('b.md', '새 글');
  vault.outside('a.md', null);
  vault.outside('b.md', null);
  await relistVault();
  expect(openTabs()).toEqual(['b.md', 'c.md', journal]);
  expect(currentLayout().recent).toEqual(['c.md']);
});

test('a list from an earlier visit closes nothing', async () => {
  await open('a.md');
  vaultState.set((state) => ({ ...state, listed: false, files: ['b.md'] }));
  expect(openTabs()).toEqual(['a.md']);
});

test('tabs follow moved files', async () => {
  await open('a.md', 'b.md');
  await moveFile('a.md', 'Project/a.md');
  expect(openTabs()).toEqual(['Project/a.md', 'b.md']);
});

test('a scroll that is trashed while somebody types in it leaves its tab, and keeps the text', async () => {
  const vault = await open('a.md', 'b.md');
  await openDoc('a.md');
  editDoc('a.md', '끝까지');
  await moveFile('a.md', '.trash/a.md');
  expect(openTabs()).toEqual(['b.md']);
  await expect.poll(() => vault.text('.trash/a.md')).toBe('끝까지');
});

test('a scroll is saved and forgotten as soon as its last tab closes, the others stay', async () => {
  const vault = await open('a.md', 'b.md', 'c.md');
  await Promise.all(['a.md', 'b.md', 'c.md'].map((path) => openDoc(path)));
  for (const [path, others] of [
    ['a.md', ['b.md', 'c.md']],
    ['b.md', ['c.md']],
  ] as const) {
    editDoc(path, '고침');
    closeTab(path);
    await expect.poll(() => vault.text(path)).toBe('고침');
    await expect.poll(() => docsInMemory()).toEqual(others);
  }
});
