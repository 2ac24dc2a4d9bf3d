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
