import { expect, test } from './set-up/journey';
import { openScroll, openVault } from './set-up/workspace';

test('a quest gets its priority while it is being written', async ({ page, vesk }) => {
  const folder = vesk.makeFolder('내 볼트');
  await folder.write('할 일.md', '- [ ] 장보기');
  await openVault(page, vesk, folder);
  await openScroll(page, '할 일');
  await page.keyboard.press('End');
  await page.keyboard.type(' !');
  const offers = page.getByRole('listbox', { name: '기호 입력' }).getByRole('option');
  await expect(offers).toHaveCount(7);

  // As an input method does it: syllable by syllable, and Enter comes after the last one was ended.
  const keyboard = await page.context().newCDPSession(page);
  for (const text of ['ㄴ', '노', '높']) {
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  }
  await expect(offers).toHaveText(['!높음']);
  await keyboard.send('Input.insertText', { text: '높' });
  await page.keyboard.press('Enter');
  await expect(offers).toHaveCount(0);
  await page.keyboard.press('Enter');
  await page.keyboard.type('빨래');
  await expect.poll(() => folder.read('할 일.md')).toBe('- [ ] 장보기 !높음\n- [ ] 빨래');
  await keyboard.detach();
});
