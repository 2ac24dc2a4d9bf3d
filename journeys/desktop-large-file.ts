import { readdir, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import { signIn, signUp, startVault, test } from './set-up/account-site';
import { startDesktopShell } from './set-up/desktop-shell';
import { expect } from './set-up/journey';
import { editor, openScroll } from './set-up/workspace';

test('a file too large for the site is named, and everything else is kept in sync', async ({
  page,
  accounts,
}) => {
  const email = 'haru@deungdae.kr';
  const browser = await accounts.openDevice();
  await signUp(browser, email);
  await startVault(browser, '장보기', '우유');

  const shell = await startDesktopShell({ VESK_SITE: accounts.origin });
  await page.goto(shell.address);
  await page.getByRole('button', { name: '로그인', exact: true }).click();
  await signIn(page, email);
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '내 볼트' }).click();
  await openScroll(page, '장보기');
  const vaults = join(shell.home, 'vesk/accounts');
  const [vault = ''] = (await readdir(vaults, { recursive: true })).filter((path) =>
    path.endsWith('.vesk'),
  );
  const file = join(vaults, vault, '../백과사전.pdf');
  await writeFile(file, '%PDF-1.7');
  await truncate(file, 70 * 1024 * 1024);

  await expect(editor(page)).toHaveText('우유');
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' 두 병');
  await expect(editor(browser)).toHaveText('우유 두 병');
  await page.getByRole('button', { name: `계정 — ${email}` }).click();
  const account = page.getByRole('dialog', { name: '계정' });
  await expect(account.getByRole('listitem')).toHaveText('파일이 64 MB보다 큽니다: 백과사전.pdf');
  await expect(account.getByRole('status')).toHaveText('맞춤 · 방금');
  await page.goto('about:blank');
  await shell.close();
});
