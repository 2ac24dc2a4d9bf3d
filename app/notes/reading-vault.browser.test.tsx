import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { showFileList } from '~/vault/files/file-list';
import { startNoteIndex } from '~/vault/note-index/note-indexing';
import { beginSession, endSession } from '~/vault/session';

import { QuestBook } from './book/quest-book';
import { CalendarPage } from './calendar/calendar-page';
import { TodayView } from './today';

let stop: () => void;
afterEach(() => {
  clearPage();
  stop();
  endSession();
});

test.each([
  ['the day', 1200, TodayView, '오늘은 비어 있어요'],
  ['the quest book', 1200, QuestBook, '여기에 모여요'],
  ['the calendar', 1200, CalendarPage, '날짜 없는 퀘스트가 없어요'],
  ['the calendar of a phone', 390, CalendarPage, '이 2주에는 일정이 없어요'],
])('%s is not called empty while the vault is being read', async (key, width, Screen, empty) => {
  await page.viewport(width, 800);
  let goOn: () => void = () => undefined;
  const reading = new Promise<void>((resolve) => (goOn = resolve));
  const before = (operation: string) => (operation === 'read' ? reading : Promise.resolve());
  const vault = makeMemoryVault({ key, files: { '글.md': '글' }, before });
  stop = startNoteIndex();
  showFileList(beginSession(vault), await vault.list());
  drawPage(<Screen />);
  await expect.element(page.getByText('볼트를 읽는 중…')).toBeVisible();
  expect(document.body.textContent).not.toContain(empty);
  goOn();
  await expect.element(page.getByText(empty)).toBeVisible();
  expect(document.body.textContent).not.toContain('읽는 중');
});
