import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault } from './set-up/workspace';

test('two windows that close while the shell is gone lose nothing', async ({ page }) => {
  const shell = await startDesktopShell();
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '하나\n둘\n셋\n넷\n');
  await openVault(page, shell, folder);
  await openScroll(page, '일기');
  // The next window opens with what this one had open when it last saved that.
  await expect.poll(() => page.evaluate(() => localStorage['vesk-tabs-v1'])).toContain('일기');
  const other = await page.context().newPage();
  await other.goto(shell.address);
  await editor(other).click();
  await shell.breakDown();
  await other.keyboard.press('Control+End');
  await other.keyboard.type('마지막');
  await other.close();
  await page.bringToFront();
  await editor(page).click({ position: { x: 1, y: 5 } });
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('처음 ');
  await page.goto('about:blank');

  await shell.startAgain();
  await page.goto(shell.address);
  await expect(editor(page)).toHaveText('처음 하나둘셋넷마지막');
  await expect.poll(() => folder.read('일기.md')).toBe('처음 하나\n둘\n셋\n넷\n마지막');
  await page.goto('about:blank');
  await shell.close();
});
