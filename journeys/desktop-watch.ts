import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, treeItem } from './set-up/workspace';

test('what another program does is seen soon', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '일기');

  const soon = { timeout: 3_000 };
  await folder.write('일기.md', '첫 문장. 밖에서 둘째 문장.\n');
  await expect(editor(page)).toHaveText('첫 문장. 밖에서 둘째 문장.', soon);
  await folder.write('편지.md', '안녕\n');
  await expect(treeItem(page, '편지')).toBeVisible(soon);
  await folder.remove('편지.md');
  await expect(treeItem(page, '편지')).toBeHidden(soon);
});
