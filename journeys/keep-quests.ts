import type { Page } from '@playwright/test';

import { expect, test } from './set-up/journey';
import { editor, openVault } from './set-up/workspace';

const book = (page: Page) => page.getByRole('tabpanel', { name: '퀘스트' });
const side = (page: Page) => page.getByRole('complementary', { name: '퀘스트 목록' });
/** By its title: the day, the priority and the place follow it in the name. */
const quest = (page: Page, title: string) =>
  book(page).getByRole('treeitem', { name: new RegExp(`^${title}(,|$)`) });

async function openBook(page: Page): Promise<void> {
  await page.getByRole('button', { name: '퀘스트', exact: true }).click();
  await expect(book(page)).toBeVisible();
}

test('a quest is added, finished, put away, deleted and brought back; its scroll follows', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('할 일');
  await folder.write('Project/Work/Work.md', '# Work\n\n## 퀘스트\n- [ ] 기획\n');
  await openVault(page, vesk, folder);
  await openBook(page);

  const work = () => folder.read('Project/Work/Work.md');
  await book(page).getByRole('textbox').fill('보고서 #Work %10-28 14:00 !높음');
  await page.keyboard.press('Enter');
  const line = '보고서 #Work %10-28 14:00 !높음\n';
  await expect.poll(work).toBe(`# Work\n\n## 퀘스트\n- [ ] 기획\n- [ ] ${line}`);

  await side(page).getByRole('button', { name: '전체' }).click();
  await quest(page, '보고서').getByRole('checkbox').click();
  await expect.poll(work).toContain(`- [x] ${line}`);
  await side(page).getByRole('button', { name: '완료한 1개 보관함에 넣기' }).click();
  await expect(side(page).getByText('1개를 Archive/ 로 옮겼어요')).toBeVisible();
  expect(await work()).toBe('# Work\n\n## 퀘스트\n- [ ] 기획\n');
  expect(await folder.read('Archive/Project/Work/Work.md')).toBe(`- [x] ${line}`);

  await quest(page, '기획').focus();
  await page.keyboard.press('Delete');
  await expect.poll(work).toBe('# Work\n\n## 퀘스트\n');
  await side(page).getByRole('button', { name: '삭제함 열기' }).click();
  await side(page).getByRole('button', { name: '기획' }).click();
  await side(page).getByRole('button', { name: '"기획" 되살리기' }).click();
  await expect.poll(work).toBe('# Work\n\n## 퀘스트\n- [ ] 기획\n');
  await expect(quest(page, '기획')).toBeVisible();

  // The button that closes the trash deletes what is picked there: only when asked twice.
  await quest(page, '기획').focus();
  await page.keyboard.press('Delete');
  await side(page).getByRole('button', { name: '기획' }).click();
  const removal = side(page).getByRole('button', { name: '"기획" 영구 삭제' });
  await removal.click();
  await page.keyboard.press('Escape');
  await expect(removal).toBeVisible();
  await removal.click();
  await page.getByRole('menuitem', { name: '"기획" 영구 삭제' }).click();
  await expect(side(page).getByRole('button', { name: '기획' })).toHaveCount(0);
});

test('a list of quests is written without a pause', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('할 일');
  await folder.write('Inbox.md', '');
  await openVault(page, vesk, folder);
  await openBook(page);
  await book(page).getByRole('textbox').click();
  await page.keyboard.type('우유\n빵\n달걀\n');
  await expect
    .poll(() => folder.read('Inbox.md'))
    .toMatch(/우유.*\n- \[ \] 빵.*\n- \[ \] 달걀.*\n$/);
});

test('the second of two equal quests leads to the second line', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('할 일');
  await folder.write('두 번.md', '---\n상태: 진행\n---\n- [ ] 물 주기\n글\n- [ ] 물 주기\n');
  await openVault(page, vesk, folder);
  await openBook(page);
  await side(page).getByRole('button', { name: '전체' }).click();
  await quest(page, '물 주기').nth(1).getByRole('button', { name: '물 주기' }).click();
  await expect(editor(page)).toBeFocused();
  await page.keyboard.press('End');
  await page.keyboard.type(' 또');
  await expect
    .poll(() => folder.read('두 번.md'))
    .toBe('---\n상태: 진행\n---\n- [ ] 물 주기\n글\n- [ ] 물 주기 또\n');
  // The scroll took the place of the book; a choice in the list beside it brings the book back.
  await side(page).getByRole('button', { name: '다가오는' }).click();
  await expect(book(page)).toBeVisible();
});
