import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, treeItem } from './set-up/workspace';

test('what went wrong is turned back: a change, a whole scroll, and a name loses nothing', async ({
  page,
  vesk,
}) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('소풍.md', '김밥\n돗자리\n컵\n물\n');
  await openVault(page, vesk, folder);
  await openScroll(page, '소풍');
  const marks = page.locator('.vk-qd');

  await page.keyboard.type('# 봄 소풍\n');
  await expect(marks).toHaveClass([/vk-qd-add/]);
  await page.getByRole('button', { name: '최근' }).click();
  await page.getByRole('textbox', { name: '기록 메시지' }).fill('제목을 달았다');
  await page.keyboard.press('Enter');
  await expect(marks).toHaveCount(0);

  await editor(page).getByText('돗자리').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' 두 장');
  await editor(page).getByText('물').click();
  for (const key of ['End', 'Backspace', 'Backspace']) await page.keyboard.press(key);
  await expect(marks).toHaveClass([/vk-qd-mod/, /vk-qd-del/]);
  await marks.first().click();
  await page.getByRole('button', { name: '이 변경만 되돌리기' }).click();
  await expect(marks).toHaveClass([/vk-qd-del/]);
  await expect.poll(() => folder.read('소풍.md')).toBe('# 봄 소풍\n김밥\n돗자리\n컵\n');

  await page.getByRole('button', { name: '폴더', exact: true }).click();
  await treeItem(page, '소풍').press('F2');
  await page.keyboard.type('나들이');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('tab', { name: '나들이' })).toBeVisible();
  await expect(marks).toHaveClass([/vk-qd-del/]);

  await page.getByRole('tab', { name: '이 글' }).click();
  await page.getByRole('button', { name: '처음 고치기 전' }).click();
  await page.getByRole('button', { name: '이 기록으로 되돌리기' }).click();
  await expect(editor(page)).toHaveText('김밥돗자리컵물');
  await expect.poll(() => folder.read('나들이.md')).toBe('김밥\n돗자리\n컵\n물\n');
  await page.keyboard.press('Control+z');
  await expect.poll(() => folder.read('나들이.md')).toBe('# 봄 소풍\n김밥\n돗자리\n컵\n');
});
