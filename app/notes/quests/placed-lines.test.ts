import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { PlacedQuest, PlacedSchedule } from '~/grammar/projects';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { tellAppChange } from '~/vault/changes';
import { showFileList } from '~/vault/files/file-list';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';
import { startNoteIndex } from '~/vault/note-index/note-indexing';
import { beginSession, endSession } from '~/vault/session';

import { useQuests, vaultQuests, type VaultQuests } from './placed-lines';
import { setQuestProject } from './quest-moves';
import { trashQuest } from './quest-trash';
import { rescheduleQuest, setQuestStatus } from './quest-writers';

let stop: () => void;

beforeEach(() => {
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
  expect(before.quests).toMatchObject([
    { title: '하나', project: '일', archived: true, key: 'Inbox.md:0' },
    { title: '둘', project: '일', archived: true, key: 'Project/일/일.md:3' },
  ]);
  expect(before.schedules).toMatchObject([{ title: '약속', repeat: '매일', project: null }]);
  expect(shown()).toBe(before);

  const record = indexEntry('Inbox.md');
  vault.outside('Inbox.md', '- [ ] 하나 #일\n- 약속 %매일\n\n새 글');
  tellAppChange(['Inbox.md']);
  await vi.waitFor(() => expect(indexEntry('Inbox.md')).not.toBe(record));
  expect(shown().quests).toBe(before.quests);

  vault.outside('Inbox.md', '- [x] 하나');
  tellAppChange(['Inbox.md']);
  await vi.waitFor(() => expect(indexEntry('Inbox.md')?.quests[0]?.status).toBe('done'));
  const [inbox, project] = shown().quests;
  expect(inbox).toMatchObject({ status: 'done', project: null });
  expect(project).toBe(before.quests[1]);
});

it('reads a date without a year anew when the day turns', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 4, 23, 59) });
  await openVault({ 'Inbox.md': '- [ ] 하나 %12-29' });
  expect(shown().quests).toMatchObject([{ date: '2025-12-29' }]);
  vi.setSystemTime(new Date(2026, 2, 5));
  expect(shown().quests).toMatchObject([{ date: '2026-12-29' }]);
});

type Act = (quest: PlacedQuest, plan: PlacedSchedule) => Promise<void>;
const noon = { date: '2026-03-05', until: null, time: '12:00', endTime: null };

it.each<readonly [string, Act, string]>([
  ['tick', (quest) => setQuestStatus(quest, 'done'), '- [x] 물\n  메모\n- 약속 %매일'],
  ['day', (quest) => rescheduleQuest(quest, noon), '- [ ] 물 %3-5 12:00\n  메모\n- 약속 %매일'],
  ['tag', (quest) => setQuestProject(quest, '일', []), '- [ ] 물 #일\n  메모\n- 약속 %매일'],
  ['Delete', trashQuest, '- 약속 %매일'],
  ['time', (_, plan) => rescheduleQuest(plan, noon), '- [ ] 물\n  메모\n- 약속 %매일 12:00'],
])(
  'a %s goes to its own line below one that is new, not to the equal one above',
  async (_what, act, after) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 4) });
    const text = '- [ ] 물\n- [ ] 물\n  메모\n- 약속 %매일';
    const vault = await openVault({ 'Inbox.md': text });
    const { quests, schedules } = vaultQuests();
    const [[, quest], [plan]] = [quests, schedules];
    if (!quest || !plan) throw new Error('The scroll has two quests and a plan.');
    // The lists don't know of it yet.
    vault.outside('Inbox.md', `새 줄\n${text}`);
    await act(quest, plan);
    expect(vault.text('Inbox.md')).toBe(`새 줄\n- [ ] 물\n${after}`);
  },
);
