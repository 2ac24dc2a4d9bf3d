import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, treeItem } from './set-up/workspace';

test('a tab gets a window of its own, which ends with it', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await folder.write('편지.md', '안녕.\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');
  await page.keyboard.type('첫 ');

  const opened = vesk.nextWindow?.();
  await page.getByRole('tab', { name: '일기' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '새 창으로 열기' }).click();
  const address = await opened;
  const [tabWindow] = await Promise.all([
    page.context().waitForEvent('page'),
    // Only a window that never showed anything else may close itself.
    page.evaluate((url) => void window.open(url, '_blank', 'popup'), address),
  ]);
  await expect(page.getByRole('tab', { name: '일기' })).toBeHidden();
  await expect(tabWindow).toHaveTitle('일기');
  await expect(editor(tabWindow)).toHaveText('첫 문장.');
  await expect(tabWindow.getByRole('navigation', { name: '단계' })).toBeHidden();

  // The file moves in the main window, and the other one goes along.
  await treeItem(page, '일기').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '이름 바꾸기' }).click();
  await page.keyboard.type('오늘');
  await page.keyboard.press('Enter');
  await expect(tabWindow).toHaveTitle('오늘');
  await editor(tabWindow).click();
  await tabWindow.keyboard.press('Control+Home');
  await tabWindow.keyboard.type('새 ');
  await tabWindow.keyboard.press('Control+w');
  await expect.poll(() => tabWindow.isClosed()).toBe(true);
  expect(await folder.read('오늘.md')).toBe('새 첫 문장.\n');

  await page.reload();
  await expect(treeItem(page, '편지')).toBeVisible();
  await expect(page.getByRole('main').getByRole('tab', { name: '오늘' })).toBeHidden();
});
