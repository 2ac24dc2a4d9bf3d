import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { dismissNotice, noticeStore } from '~/ui/notices';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { createDoc, editDoc, openDoc, saveDoc } from '~/vault/documents/documents';
import { closeVault, openVault } from '~/vault/opening/open-vault';
import { trashScroll } from '~/vault/scrolls/scroll-actions';
import { vaultState } from '~/vault/session';
import { startVault } from '~/vault/start-vault';
import { versionsStore } from '~/vault/versions/version-log';

import { RecentChanges } from './recent-changes';

const poems = 'Archive/Servant/아리/Poem';

let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  stop = startVault();
});
afterEach(async () => {
  clearPage();
  for (const { id } of noticeStore.get()) dismissNotice(id);
  await closeVault();
  stop();
  vi.useRealTimers();
});

test('what servants wrote stands last, in one row', async () => {
  await openVault(makeMemoryVault({ files: { 'a.md': '' } }));
  for (const path of [`${poems}/밤비.md`, `${poems}/눈.md`, '하루.md']) {
    await createDoc(path, '글\n');
  }
  drawPage(<RecentChanges />);
  const rows = () =>
    page
      .getByRole('region', { name: '변경 사항' })
      .element()
      .querySelectorAll('.vk-changes-list .vk-item > button:first-child, button.vk-item');
  const texts = () => Array.from(rows(), (row) => row.textContent.trim());
  await expect.poll(texts).toEqual(['하루', '서번트가 쓴 글2']);
  await page.getByRole('button', { name: '서번트가 쓴 글' }).click();
  await expect.poll(texts).toEqual(['하루', '서번트가 쓴 글2', `눈 ${poems}`, `밤비 ${poems}`]);
});

test('a trashed scroll comes back by its arrow, which nobody has to look for', async () => {
  await openVault(makeMemoryVault({ files: { '옛 글.md': '하나' } }));
  await createDoc(`${poems}/밤비.md`, '글');
  await createDoc('새 글.md', '둘');
  drawPage(<RecentChanges />);
  const rows = () =>
    [...document.querySelectorAll('.vk-change')].map(({ textContent }) => textContent);
  await expect.poll(rows).toEqual(['새 글 새 글 견주기+1', `밤비 ${poems}밤비 견주기+1`]);
  for (const path of vaultState.get().files) await trashScroll(path);
  await expect.poll(rows).toEqual(['새 글 휴지통', '옛 글 옛 글 견주기−1', `밤비 ${poems}휴지통`]);
  // Nothing of what is left can be recorded but the old scroll.
  await createDoc('새 글.md', '셋');
  for (const [name, told] of [
    ['새 글', "새 글 되돌렸어요 — 같은 이름이 있어서 '새 글 2' 이름으로 뒀어요."],
    ['옛 글', '옛 글 되돌렸어요'],
  ]) {
    const arrow = page.getByRole('button', { name: `${name} 되돌리기`, exact: true }).first();
    expect(getComputedStyle(arrow.element()).opacity).toBe('1');
    await arrow.click();
    await page.getByRole('button', { name: '되돌리기?' }).click();
    await expect.poll(() => noticeStore.get().at(-1)?.text).toBe(told);
  }
  await expect
    .poll(rows)
    .toEqual([`밤비 ${poems}휴지통`, '새 글 2 새 글 2 견주기+1', '새 글 새 글 견주기+1']);
  // Recorded changes go, but the way back stays.
  await page.getByRole('button', { name: '기록', exact: true }).click();
  await expect.poll(rows).toEqual([]);
  await page.getByRole('button', { name: '휴지통' }).click();
  await expect.poll(rows).toEqual([`밤비 ${poems}휴지통`]);
});

test('the changed lines are still counted a minute later', async () => {
  await openVault(makeMemoryVault({ files: { '소풍.md': '김밥\n' } }));
  await openDoc('소풍.md');
  editDoc('소풍.md', '김밥\n물\n');
  await saveDoc('소풍.md');
  drawPage(<RecentChanges />);
  const head = page.getByRole('heading', { name: '변경 사항' }).element().parentElement;
  await expect.poll(() => head?.textContent).toContain('+1');
  vi.setSystemTime(Date.now() + 60_000);
  window.dispatchEvent(new Event('focus'));
  await new Promise((resolve) => requestAnimationFrame(resolve));
  expect(head?.textContent).toContain('+1');
});

test('half a message is there again after a look at another list, and gone once it was recorded', async () => {
  await openVault(makeMemoryVault({ files: { '소풍.md': '김밥\n' } }));
  const field = page.getByRole('textbox', { name: '기록 메시지' });
  const show = async () => {
    await createDoc(`${crypto.randomUUID()}.md`, '글\n');
    drawPage(<RecentChanges />);
  };
  await show();
  await userEvent.fill(field, '소풍 ');
  clearPage();
  await show();
  await expect.element(field).toHaveValue('소풍 ');
  await userEvent.type(field, '준비{Enter}');
  await expect.element(field).not.toBeInTheDocument();
  expect(versionsStore.get().log.at(-1)?.message).toBe('소풍 준비');
  clearPage();
  await show();
  await expect.element(field).toHaveValue('');
});
