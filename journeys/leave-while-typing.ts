import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault } from './set-up/workspace';

test('the last words before the page ends are there when it opens again', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');
  await page.keyboard.type('새 ');
  await page.reload();
  await expect(editor(page)).toHaveText('새 첫 문장.');
  await expect.poll(() => folder.read('일기.md')).toBe('새 첫 문장.\n');
});

test('words that another program deleted since don’t return with the next window', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');
  await page.keyboard.type('새 줄\n');
  await page.goto(`${new URL(vesk.address).origin}/ko`);
  // A plain page may end before its last save: then the next one goes on with it.
  await page.waitForTimeout(1_000);
  if ((await folder.read('일기.md')) === '첫 문장.\n') {
    await page.goto(vesk.address);
    await expect.poll(() => folder.read('일기.md')).toBe('새 줄\n첫 문장.\n');
    await page.goto(`${new URL(vesk.address).origin}/ko`);
  }
  await folder.write('일기.md', '첫 문장.\n');
  await page.goto(vesk.address);
  await expect(editor(page)).toHaveText('첫 문장.');
  await page.waitForTimeout(2_500);
  expect(await folder.read('일기.md')).toBe('첫 문장.\n');
});

test('a line of a tab that closes within a second stands in its scroll, beside what others write', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await openVault(page, vesk, folder);
  for (const time of ['하나', '둘']) {
    await openScroll(page, '일기');
    await page.keyboard.press('Control+End');
    await page.keyboard.type(`안에서 ${time}\n`);
    await page.goto(`${new URL(vesk.address).origin}/ko`);
    await page.waitForTimeout(1_000);
    await folder.write('일기.md', `${await folder.read('일기.md')}밖에서 ${time}\n`);
    await page.goto(vesk.address);
    await expect.poll(() => folder.read('일기.md')).toContain(`안에서 ${time}\n`);
  }
  const lines = ((await folder.read('일기.md')) ?? '').trim().split('\n');
  expect(lines.toSorted()).toEqual([
    '밖에서 둘',
    '밖에서 하나',
    '안에서 둘',
    '안에서 하나',
    '첫 문장.',
  ]);
  await expect(page.getByRole('treeitem', { name: '충돌' })).toHaveCount(0);
});
