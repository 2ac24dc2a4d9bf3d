import { afterEach, expect, onTestFinished, test } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { relistVault } from '~/vault/files/file-list';
import { moveFile } from '~/vault/files/moves';
import { trashFile } from '~/vault/files/trash';
import { beginSession, endSession } from '~/vault/session';

import { activeDocStore, startActiveScroll } from './active-scroll';
import { openTab, tabLayoutStore } from './tabs';

afterEach(() => {
  endSession();
  tabLayoutStore.set({ byVault: {} });
});

async function open(): Promise<MemoryVault> {
  const vault = makeMemoryVault({ files: { 'a.md': 'a', 'b.md': 'b' } });
  beginSession(vault);
  await relistVault();
  return vault;
}

const active = () => activeDocStore.get().path;

test('the active scroll moves with its file, and ends with it or with its vault', async () => {
  onTestFinished(startActiveScroll());
  await open();
  activeDocStore.set({ path: 'a.md', body: 'a' });
  await moveFile('a.md', 'Area/a.md');
  expect(active()).toBe('Area/a.md');
  await trashFile('Area/a.md');
  expect(active()).toBeNull();

  openTab('new.md');
  activeDocStore.set({ path: 'new.md', body: '' });
  await trashFile('b.md');
  expect(active()).toBe('new.md');

  activeDocStore.set({ path: 'a.md', body: 'a' });
  endSession();
  await open();
  expect(activeDocStore.get()).toEqual({ path: null, body: '' });
});
