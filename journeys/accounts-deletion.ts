import { accountFolder, password, signUp, startVault, test } from './set-up/account-site';
import { expect } from './set-up/journey';
import { editor } from './set-up/workspace';

test('a deleted account leaves nothing at the site, and everything on the device', async ({
  accounts,
}) => {
  const email = 'haru@deungdae.kr';
  const page = await accounts.openDevice();
  await signUp(page, email);
  await startVault(page, '일기', '문장');
  const folder = await accountFolder(page);
  await page.getByRole('button', { name: `계정 — ${email}` }).click();
  await expect(page.getByText('맞춤 · 방금')).toBeVisible();
  expect(accounts.countRows()).toMatchObject({ users: 1, sessions: 1, vaults: 1 });

  await page.getByRole('button', { name: '계정 삭제' }).click();
  const form = page.getByRole('dialog', { name: '계정 삭제' });
  await form.getByPlaceholder(email).fill(email);
  await form.getByLabel('비밀번호').fill(password);
  await form.getByRole('button', { name: '계정 삭제' }).click();
  await expect(page.getByText('계정을 지웠어요.')).toBeVisible();
  await expect(page.getByRole('button', { name: '로그인' })).toBeVisible();
  // The site's own proof of its key, how its tables came about, and how often this computer tried to sign in.
  await expect.poll(() => accounts.countRows()).toEqual({ key_proofs: 1, steps: 1, tries: 1 });

  await editor(page).click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' 둘');
  await expect.poll(() => folder.read('일기.md')).toBe('문장 둘');
  await page.reload();
  await expect(editor(page)).toHaveText('문장 둘');
});
