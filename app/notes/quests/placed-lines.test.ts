import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { tellAppChange } from '~/vault/changes';
import { showFileList } from '~/vault/files/file-list';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';
import { startNoteIndex } from '~/vault/note-index/note-indexing';
import { beginSession, endSession } from '~/vault/session';

import { useQuests, type VaultQuests } from './placed-lines';

let stop: () => void;

beforeEach(() => {
  // A busy machine takes no longer than an idle one.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  stop = startNoteIndex();
});

afterEach(() => {
  stop();
  endSession();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** What a screen gets that is drawn now. */
function shown(): VaultQuests {
  const seen: VaultQuests[] = [];
  const Screen = () => {
    seen.push(useQuests());
    return null;
  };
  renderToString(createElement(Screen));
  const [quests] = seen;
  if (!quests) throw new Error('The screen was not drawn.');
  return quests;
}

async function openVault(files: Readonly<Record<string, string>>): Promise<MemoryVault> {
  const vault = makeMemoryVault({ key: 'placed lines', files });
  showFileList(beginSession(vault), await vault.list());
  await vi.waitFor(() => expect(noteIndexState.get().ready).toBe(true));
  return vault;
}

it('places all lines of the vault and keeps those that did not change', async () => {
  const vault = await openVault({
    'Inbox.md': '- [ ] 하나 #일\n- 약속 %매일',
    'Project/일/일.md': '---\n상태: 보관\n---\n- [ ] 둘',
  });

  const before = shown();
  expect(before.ready).toBe(true);
  expect(before.projects).toMatchObject([{ name: '일', archived: true }]);
  expect(before.scrolls).toMatchObject([
    {
      path: 'Inbox.md',
      quests: [{ title: '하나', project: '일', archived: true, key: 'Inbox.md:0' }],
      schedules: [{ title: '약속', repeat: '매일', project: null }],
    },
    {
      path: 'Project/일/일.md',
      quests: [{ title: '둘', project: '일', archived: true, key: 'Project/일/일.md:3' }],
      schedules: [],
    },
  ]);
  expect(shown()).toBe(before);

  const record = indexEntry('Inbox.md');
  vault.outside('Inbox.md', '- [ ] 하나 #일\n- 약속 %매일\n\n새 글');
  tellAppChange(['Inbox.md']);
  await vi.waitFor(() => expect(indexEntry('Inbox.md')).not.toBe(record));
  expect(shown().scrolls).toBe(before.scrolls);

  vault.outside('Inbox.md', '- [x] 하나');
  tellAppChange(['Inbox.md']);
  await vi.waitFor(() => expect(indexEntry('Inbox.md')?.quests[0]?.status).toBe('done'));
  const [inbox, project] = shown().scrolls;
  expect(inbox?.quests).toMatchObject([{ status: 'done', project: null }]);
  expect(project).toBe(before.scrolls[1]);
});

it('reads a date without a year anew when the day turns', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 4, 23, 59) });
  await openVault({ 'Inbox.md': '- [ ] 하나 %12-29' });
  expect(shown().scrolls[0]?.quests).toMatchObject([{ date: '2025-12-29' }]);
  vi.setSystemTime(new Date(2026, 2, 5));
  expect(shown().scrolls[0]?.quests).toMatchObject([{ date: '2026-12-29' }]);
});

it('places the lines of a large vault part by part', async () => {
  const paths = ['가.md', '나.md', '다.md', '라.md'];
  await openVault(Object.fromEntries(paths.map((path) => [path, '- [ ] 하나'])));
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 6));
  const first = shown();
  expect(first.ready).toBe(false);
  expect(first.scrolls.length).toBeLessThan(paths.length);
  await vi.waitFor(() => expect(shown().ready).toBe(true));
  expect(shown().scrolls.map(({ path }) => path)).toEqual(paths);
});
