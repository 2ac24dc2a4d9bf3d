import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import { tellAppChange, tellExternalChange } from '../changes';
import { showFileList } from '../files/file-list';
import { beginSession, endSession } from '../session';
import { backlinksOf, indexEntries, indexEntry, noteIndexState } from './note-index';
import { startNoteIndex } from './note-indexing';

let stop: () => void;

beforeEach(() => {
  stop = startNoteIndex();
});

afterEach(() => {
  vi.useRealTimers();
  stop();
  endSession();
});

async function open(vault: MemoryVault): Promise<void> {
  showFileList(beginSession(vault), await vault.list());
}

const indexed = () => vi.waitFor(() => expect(noteIndexState.get().ready).toBe(true));

/** A vault whose reads are counted and can be held up. */
function watchedVault(files: Record<string, string>, key: string) {
  const reads: string[] = [];
  const held = new Map<string, Promise<void>>();
  const before = async (operation: string, path: string) => {
    if (operation !== 'read') return;
    reads.push(path);
    await held.get(path);
  };
  return { vault: makeMemoryVault({ key, files, before }), reads, held };
}

it('follows the vault', async () => {
  const vault = makeMemoryVault({
    files: { 'a.md': '[[b]] [[c]]', 'b.md': '- [ ] 하나', '.vesk/data/x.md': '[[b]]', 'x.png': '' },
  });
  await open(vault);
  await indexed();
  expect([...indexEntries().keys()]).toEqual(['a.md', 'b.md']);
  expect(backlinksOf('b.md')).toEqual(['a.md']);

  vault.outside('b.md', '- [x] 둘 [[a]]');
  tellAppChange(['b.md']);
  await vi.waitFor(() => expect(backlinksOf('a.md')).toEqual(['b.md']));
  expect(indexEntry('b.md')?.quests[0]?.title).toContain('둘');

  const { version } = noteIndexState.get();
  vault.outside('a.md', null);
  tellExternalChange(['a.md']);
  await vi.waitFor(() => expect(noteIndexState.get().version).toBeGreaterThan(version));
  expect(indexEntry('a.md')).toBeUndefined();
  expect(backlinksOf('b.md')).toEqual([]);
});

it('drops what is gone when anything may have changed', async () => {
  const vault = makeMemoryVault({ files: { 'a.md': '', 'b.md': '' } });
  const session = beginSession(vault);
  showFileList(session, await vault.list());
  await indexed();
  vault.outside('a.md', null);
  vault.outside('c.md', '#새');
  showFileList(session, await vault.list());
  tellExternalChange(null);
  await vi.waitFor(() => expect(indexEntry('c.md')?.tags).toEqual(['새']));
  expect([...indexEntries().keys()]).toEqual(['b.md', 'c.md']);
});

it('reads only the changed scrolls of a vault that it knows', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { vault, reads } = watchedVault({ 'a.md': '#하나', 'b.md': '#둘' }, 'known');
  await open(vault);
  await indexed();
  await vi.advanceTimersByTimeAsync(2_000);
  // The records reach the database some moments after the timer.
  await new Promise((resolve) => setImmediate(resolve));
  await vi.waitFor(async () => {
    endSession();
    reads.length = 0;
    vault.outside('b.md', '#셋');
    await open(vault);
    await indexed();
    expect(reads).toEqual(['b.md']);
  });
  expect(indexEntry('a.md')?.tags).toEqual(['하나']);
  expect(indexEntry('b.md')?.tags).toEqual(['셋']);
});

it('leaves no trace of a vault that was left while it was read', async () => {
  const first = watchedVault({ 'a.md': '#하나', 'b.md': '#둘' }, 'first');
  let release = () => {};
  first.held.set('b.md', new Promise((resolve) => (release = resolve)));
  await open(first.vault);
  await vi.waitFor(() => expect(first.reads).toContain('b.md'));
  await open(makeMemoryVault({ key: 'second', files: { 'c.md': '' } }));
  release();
  await indexed();
  expect([...indexEntries().keys()]).toEqual(['c.md']);
});

it('keeps the newer of two texts when the older one arrives last', async () => {
  const { vault, reads, held } = watchedVault({ 'a.md': '#옛' }, 'race');
  await open(vault);
  await indexed();
  let release = () => {};
  held.set('a.md', new Promise((resolve) => (release = resolve)));
  tellAppChange(['a.md']);
  await vi.waitFor(() => expect(reads).toHaveLength(2));
  held.delete('a.md');
  vault.outside('a.md', '#새');
  tellAppChange(['a.md']);
  await vi.waitFor(() => expect(indexEntry('a.md')?.tags).toEqual(['새']));
  vault.outside('a.md', '#틀림');
  release();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(indexEntry('a.md')?.tags).toEqual(['새']);
});
