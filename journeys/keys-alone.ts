import { expect, test } from './set-up/journey';
import { editor, treeItem } from './set-up/workspace';

test('whoever uses the keys alone never loses their place', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('봄.md', '[[여름]]\n- [x] 씨 뿌리기\n');
  await folder.write('여름.md', '덥다.\n');
  await page.goto(vesk.address);
  await folder.choose();
  await page.getByRole('button', { name: '폴더 열기' }).press('Enter');
  const home = page.getByRole('main');
  await expect(home.getByRole('button', { name: '새 스크롤' }).last()).toBeFocused();

  await treeItem(page, '봄').press('Enter');
  await expect(editor(page)).toBeFocused();
  for (let letter = 0; letter < 3; letter++) await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Control+Enter');
  await expect(page.getByRole('tabpanel', { name: '여름' })).toBeVisible();
  await expect(editor(page)).toBeFocused();

  await page.getByRole('button', { name: '일지', exact: true }).press('Enter');
  await home.getByRole('button', { name: '새 스크롤' }).press('Enter');
  await expect(page.getByRole('textbox', { name: '이름' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(editor(page)).toBeFocused();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await expect(page.getByRole('tab', { name: '오늘' })).toBeFocused();

  await page.getByRole('button', { name: '퀘스트', exact: true }).press('Enter');
  const side = page.getByRole('complementary', { name: '퀘스트 목록' });
  await side.getByRole('button', { name: '완료한 1개 보관함에 넣기' }).press('Enter');
  await expect(side.getByRole('status')).toHaveText('1개를 Archive/ 로 옮겼어요');
  await expect(side.getByRole('button', { name: '보관함에 넣을 완료 항목이' })).toBeFocused();
  const search = side.getByRole('button', { name: '찾기', exact: true });
  await search.press('Enter');
  await expect(side.getByRole('searchbox')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(search).toBeFocused();
});
