import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, treeItem } from './set-up/workspace';

test('a window goes on writing when the shell was started anew', async ({ page }) => {
  const shell = await startDesktopShell();
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(page, shell, folder);
  await openScroll(page, '일기');
  await shell.breakDown();
  await page.keyboard.type('첫 ');
  await expect(page.getByText('저장하지 못함')).toBeVisible();

  await shell.startAgain();
  await expect.poll(() => folder.read('일기.md')).toBe('첫 문장.\n');
  await folder.write('편지.md', '안녕\n');
  await expect(treeItem(page, '편지')).toBeVisible();
  await page.reload();
  await treeItem(page, '일기').click();
  await expect(editor(page)).toHaveText('첫 문장.');
  await page.goto('about:blank');
  await shell.close();
});

test('the last words stay when the terminal closes', async ({ page }) => {
  const shell = await startDesktopShell();
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(page, shell, folder);
  await openScroll(page, '일기');
  await page.keyboard.type('첫 ');
  await shell.hangUp();
  expect(await folder.read('일기.md')).toBe('첫 문장.\n');
  await page.goto('about:blank');
  await shell.close();
});
