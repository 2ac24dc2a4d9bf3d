import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeMemoryVault } from '../back-ends/test-memory-vault';
import { relistVault } from '../files/file-list';
import { startJsonFiles } from '../files/json-file';
import { beginSession, endSession } from '../session';
import { moveFolderInto, renameFolder, renameScroll } from './scroll-actions';
import {
  applyUserOrder,
  reorderEntries,
  repairScrollOrder,
  scrollOrderStore,
  startScrollOrder,
} from './scroll-order';

const path = '.vesk/settings/scroll-order.json';
const stops: (() => void)[] = [];
beforeEach(() => {
  stops.push(startJsonFiles(), startScrollOrder());
});
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  endSession();
  scrollOrderStore.set(new Map());
});

async function openVault(order: unknown, ...scrolls: string[]) {
  const files = Object.fromEntries(scrolls.map((scroll) => [scroll, '']));
  const vault = makeMemoryVault({ files: { ...files, [path]: JSON.stringify(order) } });
  beginSession(vault);
  await relistVault();
  return { stored: () => JSON.parse(vault.text(path) ?? '') as unknown };
}

const order = (entries: Readonly<Record<string, readonly string[]>>) =>
  new Map(Object.entries(entries));

test('what the user arranged comes first, everything else as it was', () => {
  const arranged = order({ Notes: ['c', 'a'] });
  const apply = (folder: string) => applyUserOrder(arranged, folder, ['a', 'b', 'c', 'd'], String);
  expect(apply('Notes')).toEqual(['c', 'a', 'b', 'd']);
  expect(apply('constructor')).toEqual(['a', 'b', 'c', 'd']);
});

test('a moved entry finds its place among its kind, and the file remembers it', async () => {
  const { stored } = await openVault({ '': ['B/', 'A/', 'x.md', 5], Notes: 'broken' }, 'A/a.md');
  await vi.waitFor(() => expect(scrollOrderStore.get().size).toBe(1));
  await reorderEntries('', ['x.md', 'y.md', 'z.md'], 'z.md', 'x.md', 'after');
  await reorderEntries('', ['B/', 'A/'], 'A/', 'B/', 'before');
  await reorderEntries('', ['B/', 'A/'], 'A/', 'gone/', 'before');
  expect(stored()).toEqual({ '': ['A/', 'B/', 'x.md', 'z.md', 'y.md'] });
});

test('what is renamed keeps its place, and what lies in it too', async () => {
  const { stored } = await openVault(
    { '': ['B/', 'A/', 'x.md', 'a.md'], A: ['2.md', '1.md'], 'A/안': ['나.md', '가.md'] },
    ...['A/1.md', 'A/2.md', 'B/b.md', 'a.md', 'x.md'],
  );
  await vi.waitFor(() => expect(scrollOrderStore.get().size).toBe(3));
  await renameScroll('x.md', '새 이름');
  await renameFolder('A', 'C');
  expect(scrollOrderStore.get()).toEqual(
    order({
      '': ['B/', 'C/', '새 이름.md', 'a.md'],
      C: ['2.md', '1.md'],
      'C/안': ['나.md', '가.md'],
    }),
  );
  await moveFolderInto('C', 'B');
  await vi.waitFor(() =>
    expect(stored()).toEqual({
      '': ['B/', '새 이름.md', 'a.md'],
      'B/C': ['2.md', '1.md'],
      'B/C/안': ['나.md', '가.md'],
    }),
  );
});

test('the names of older vaults are brought up to date where the folders were', async () => {
  const old = {
    '': ['Journal/', 'Projects/', 'a.md'],
    Projects: ['b/', 'a/'],
    Project: ['c/', 'a/'],
  };
  const { stored } = await openVault(old, 'Project/a/a.md');
  await vi.waitFor(() =>
    expect(stored()).toEqual({ '': ['Project/', 'a.md'], Project: ['b/', 'a/', 'c/'] }),
  );
  const kept = order(old);
  const withFolders = ['Journal/x.md', 'Projects/a/a.md'];
  expect(repairScrollOrder(kept, withFolders)).toBe(kept);
});
