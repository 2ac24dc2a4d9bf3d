import type { Page } from '@playwright/test';

import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, pickVault, runCommand, treeItem } from './set-up/workspace';

/** The window breaks down, and nobody has told its page. */
async function breakDown(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const isOver = page.waitForEvent('crash');
  session.send('Page.crash').catch(() => undefined);
  await isOver;
  await page.close();
}

test('who writes without a pause keeps all but the last moments when the window breaks down', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '');
  await openVault(page, vesk, folder);
  const other = await page.context().newPage();
  await other.goto(vesk.address);
  await openScroll(other, '일기');
  const words = Array.from({ length: 60 }, (_, index) => `말${index}`);
  const typed: { readonly word: string; readonly at: number }[] = [];
  for (const word of words) {
    await other.keyboard.type(`${word} `);
    typed.push({ word, at: Date.now() });
    await other.waitForTimeout(100);
  }
  const end = Date.now();
  await breakDown(other);

  await openScroll(page, '일기');
  const safe = typed.filter(({ at }) => end - at > 3_000).at(-1)?.word ?? '';
  await expect.poll(() => folder.read('일기.md')).toContain(`${safe} `);
  const text = (await folder.read('일기.md')) ?? '';
  expect(words.join(' ').startsWith(text.trim())).toBe(true);
});

test('a page that is loaded again shows the vault of its own window', async ({ page, vesk }) => {
  const home = vesk.makeFolder('집');
  const work = vesk.makeFolder('일터');
  await home.write('집안일.md', '');
  await work.write('업무.md', '');
  await openVault(page, vesk, home);
  const other = await page.context().newPage();
  await other.goto(vesk.address);
  await expect(treeItem(other, '집안일')).toBeVisible();
  await runCommand(other, '볼트 바꾸기');
  if (vesk.nextWindow === undefined) await other.evaluate(() => (globalThis.pickedFolder = '일터'));
  await pickVault(other, {
    ...work,
    choose: vesk.nextWindow ? work.choose : async () => undefined,
  });
  await expect(treeItem(other, '업무')).toBeVisible();

  await page.reload();
  await expect(treeItem(page, '집안일')).toBeVisible();
  await other.close();
});

test('a scroll that is renamed while its window closes stands there once', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await openVault(page, vesk, folder);
  const other = await page.context().newPage();
  await other.goto(vesk.address);
  await openScroll(other, '일기');
  await other.keyboard.type('새 ');
  await treeItem(other, '일기').press('F2');
  await other.keyboard.type('하루');
  await other.keyboard.press('Enter');
  await other.waitForTimeout(20);
  await other.close();

  await page.reload();
  const names = async () => {
    const texts = await Promise.all(['일기.md', '하루.md'].map(folder.read));
    return texts.filter((text) => text !== undefined);
  };
  await expect.poll(names).toEqual(['새 첫 문장.\n']);
  await expect(
    editor(page)
      .or(page.getByRole('tree', { name: '폴더' }))
      .first(),
  ).toBeVisible();
});
