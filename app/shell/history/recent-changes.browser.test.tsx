import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';

import { clearPage, drawPage } from '~/styles/test-page';
import { makeMemoryVault } from '~/vault/back-ends/memory-vault';
import { createDoc, editDoc, openDoc, saveDoc } from '~/vault/documents/documents';
import { closeVault, openVault } from '~/vault/opening/open-vault';
import { startVault } from '~/vault/start-vault';

import { RecentChanges } from './recent-changes';

let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  stop = startVault();
});
afterEach(async () => {
  clearPage();
  await closeVault();
  stop();
  vi.useRealTimers();
});

test('what servants wrote stands last, in one row', async () => {
  await openVault(makeMemoryVault({ files: { 'a.md': '' } }));
  for (const path of [
    'Archive/Servant/아리/Poem/밤비.md',
    'Archive/Servant/아리/Poem/눈.md',
    '하루.md',
  ]) {
    await createDoc(path, '글\n');
  }
  drawPage(<RecentChanges />);
  const rows = () =>
    page
      .getByRole('region', { name: '변경 사항' })
      .element()
      .querySelectorAll('.vk-changes-list .vk-item > button:first-child, button.vk-item');
  const texts = () => Array.from(rows(), (row) => row.textContent);
  await expect.poll(texts).toEqual(['하루', '서번트가 쓴 글2']);
  await page.getByRole('button', { name: '서번트가 쓴 글' }).click();
  await expect.poll(texts).toEqual(['하루', '서번트가 쓴 글2', '눈', '밤비']);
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
