import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { showFileList } from '~/vault/files/file-list';
import { noteIndexState } from '~/vault/note-index/note-index';
import { startNoteIndex } from '~/vault/note-index/note-indexing';
import { beginSession, endSession } from '~/vault/session';

import { rowTexts } from '../test-row-texts';
import { calendarView, type CalendarScope } from './calendar-choice';
import { CalendarPage } from './calendar-page';

const files = {
  'Inbox.md': `- [ ] 어제까지 %10-27
- [ ] 오늘까지 %10-28
- [ ] 어제 시작 %10-27~10-29
- [/] 하는 일 %10-28 14:00-15:30
- [x] 끝낸 일 %10-27 9:00
- [x] 날짜 없이 끝낸 일
- [ ] 언젠가
- [ ] 나중에 !낮음
- [ ] 먼저 !높음
- 약속 %10-28 9:30
`,
  'Project/집/집.md': '- [ ] 벽 칠하기 %10-30\n- [ ] 못 사기 !보통\n',
  'Project/집/마당/나무.md': '- [ ] 물 주기 %매주 금 8:00\n- [ ] 심기\n',
  'Project/일/일.md': '- [ ] 보고서 %10-30\n- 회의 %10-30 10:00\n',
  'Archive/Inbox.md': '- [x] 옛일 %10-28\n',
};
let stop: () => void;

beforeEach(async () => {
  await page.viewport(1200, 800);
  // A Tuesday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 9, 28, 12) });
  stop = startNoteIndex();
  const vault = makeMemoryVault({ key: 'calendar rows', files });
  showFileList(beginSession(vault), await vault.list());
  await vi.waitFor(() => expect(noteIndexState.get().ready).toBe(true));
});
afterEach(() => {
  clearPage();
  stop();
  endSession();
  calendarView.set({ scope: { kind: 'all' }, mode: 'week' });
  vi.useRealTimers();
});

/** What falls on each day, from left to right, and last what waits for one. */
function shown(): string[] {
  const days = Array.from(document.querySelectorAll<HTMLElement>('[data-cal-day]'), (cell) => ({
    place: cell.dataset['calDay']?.slice(5),
    rows: rowTexts('.vk-cal-chip, .vk-cal-block', cell),
  }));
  const tray = { place: 'tray', rows: rowTexts('.vk-cal-tray > .vk-cal-chip') };
  return [...days, tray]
    .filter(({ rows }) => rows.length > 0)
    .map(({ place, rows }) => `${place}: ${rows.join(', ')}`);
}

test.each<['week' | 'month', CalendarScope, string[]]>([
  [
    'week',
    { kind: 'all' },
    [
      '10-27: [ ] 어제 시작, ! [ ] 어제까지',
      '10-28: [ ] … 어제 시작, [ ] 오늘까지',
      '10-29: [ ] … 어제 시작',
      '10-30: [ ] 벽 칠하기 |2, [ ] 보고서 |1',
      '10-27: [x] -끝낸 일- 09:00 – 10:00',
      '10-28: 약속 09:30 – 10:30, [/] 하는 일 14:00 – 15:30',
      '10-30: 회의 10:00 – 11:00 |1',
      '10-31: [ ] 물 주기 08:00 – 09:00 |2',
      'tray: 먼저, 못 사기 집 |2, 나중에, 언젠가, 심기 집 / 마당 |2',
    ],
  ],
  [
    'month',
    { kind: 'inbox' },
    [
      '10-27: [ ] 어제 시작, ! [ ] 어제까지, [x] -끝낸 일- 09:00',
      '10-28: [ ] … 어제 시작, [ ] 오늘까지, 약속 09:30, [/] 하는 일 14:00',
      '10-29: [ ] … 어제 시작',
      'tray: 먼저, 나중에, 언젠가',
    ],
  ],
  ['month', { kind: 'archive' }, ['10-28: [x] -옛일-']],
  [
    'week',
    { kind: 'project', project: '집', type: null },
    [
      '10-30: [ ] 벽 칠하기 |2',
      '10-31: [ ] 물 주기 08:00 – 09:00 |2',
      'tray: 못 사기 집 |2, 심기 집 / 마당 |2',
    ],
  ],
  [
    'week',
    { kind: 'project', project: '집', type: '마당' },
    ['10-31: [ ] 물 주기 08:00 – 09:00 |2', 'tray: 심기 집 / 마당 |2'],
  ],
])('a %s shows what belongs to %o', async (mode, scope, expected) => {
  calendarView.set({ scope, mode });
  drawPage(
    <div style={{ display: 'flex', height: 700, width: 1100 }}>
      <CalendarPage />
    </div>,
  );
  await expect.poll(shown).toEqual(expected);
});
