import { expect, test } from './set-up/journey';
import { editor, openScroll, openVault, pickVault, runCommand } from './set-up/workspace';

test('each of two vaults keeps its own text, however quickly they change', async ({
  page,
  vesk,
}) => {
  const home = vesk.makeFolder('집');
  const work = vesk.makeFolder('일터');
  await home.write('Inbox.md', '집안일\n');
  await work.write('Inbox.md', '업무\n');

  await openVault(page, vesk, home);
  await openScroll(page, 'Inbox');
  await page.keyboard.type('저녁거리 사기, ');
  await runCommand(page, '볼트 바꾸기'); // before the text is saved by itself

  await pickVault(page, work);
  await openScroll(page, 'Inbox');
  await expect(editor(page)).toHaveText('업무');
  await page.keyboard.type('보고서 쓰기, ');
  await runCommand(page, '볼트 바꾸기');

  await page
    .getByRole('button')
    .filter({ has: page.getByText('집', { exact: true }) })
    .click();
  await expect(editor(page)).toHaveText('저녁거리 사기, 집안일');
  expect(await home.read('Inbox.md')).toBe('저녁거리 사기, 집안일\n');
  expect(await work.read('Inbox.md')).toBe('보고서 쓰기, 업무\n');
});
