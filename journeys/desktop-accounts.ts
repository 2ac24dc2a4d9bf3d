import { createServer } from 'node:http';

import { listen } from '../hosts/site/loopback';
import { signIn, signUp, startVault, test as onSite } from './set-up/account-site';
import { startDesktopShell } from './set-up/desktop-shell';
import { signInAtGoogle, test } from './set-up/google';
import { expect } from './set-up/journey';
import { editor, openScroll } from './set-up/workspace';

onSite(
  'the desktop window signs up, and goes on with what a browser writes',
  async ({ page, accounts }) => {
    const shell = await startDesktopShell({ VESK_SITE: accounts.origin });
    await page.goto(shell.address);
    await page.getByRole('button', { name: '로그인' }).click();
    await signUp(page, 'haru@deungdae.kr');
    await expect(page.getByRole('button', { name: '계정 — haru@deungdae.kr' })).toBeVisible();

    const browser = await accounts.openDevice();
    await signIn(browser, 'haru@deungdae.kr');
    await startVault(browser, '장보기', '우유');
    await page.reload();
    await page.getByRole('button', { name: '내 볼트' }).click();
    await openScroll(page, '장보기');
    await expect(editor(page)).toHaveText('우유');
    await page.keyboard.press('Control+Home');
    await page.keyboard.type('흰 ');
    await expect(editor(browser)).toHaveText('흰 우유');

    await shell.breakDown();
    // A program that takes the shell's port is not taken for the site.
    const heard: string[] = [];
    const stranger = createServer(({ url = '' }, response) => {
      heard.push(url);
      response.writeHead(404).end();
    });
    await listen(stranger, Number(new URL(shell.address).port), '127.0.0.1');
    await expect.poll(() => heard).toContain('/shell');
    const session = page.evaluate(() => fetch('/api/auth/get-session'));
    await expect(session).rejects.toThrow('out of reach');
    expect(heard.filter((path) => path.startsWith('/api/'))).toEqual([]);
    stranger.closeAllConnections();
    stranger.close();

    // The session is the shell's: a window that stays open goes on when the shell was started anew.
    await browser.keyboard.press('Control+End');
    await browser.keyboard.type(' 두 병');
    await shell.startAgain();
    await expect(editor(page)).toHaveText('흰 우유 두 병');

    // Whoever closes the window while their last words are still on the way is signed out all the same.
    await page.route(/\/sync\//, () => undefined);
    await page.getByRole('button', { name: '계정 — haru@deungdae.kr' }).click();
    await page.getByRole('button', { name: '로그아웃' }).click();
    await page.goto('about:blank');
    await page.unrouteAll();
    await page.goto(shell.address);
    const whoIsThere = () =>
      page.evaluate(
        async () => (await (await fetch('/api/auth/get-session')).json())?.user ?? null,
      );
    await expect.poll(whoIsThere).toBeNull();
    await page.goto('about:blank');
    await shell.close();
  },
);

test('the desktop window signs in with Google in the user’s browser', async ({
  page,
  accounts,
  google,
}) => {
  const shell = await startDesktopShell({ VESK_SITE: accounts.origin });
  await page.goto(shell.address);
  await page.getByRole('button', { name: '로그인' }).click();
  const launch = shell.nextWindow();
  await page.getByRole('button', { name: '구글로 계속하기' }).click();
  const browser = await accounts.openDevice();
  const address = await signInAtGoogle(browser, await launch, google);
  expect(address).toMatch(/^vesk:\/\/auth\/callback\?state=[0-9a-f]{64}&code=[\w-]{16,}$/);
  // Other users of the computer see it among the running programs.
  const stolen = await page.request.post(`${accounts.origin}/api/auth/one-time-token/verify`, {
    data: { token: new URL(address).searchParams.get('code') },
    headers: { origin: accounts.origin },
  });
  expect(stolen.ok()).toBe(false);
  // Any page can send the user to such an address.
  await shell.openAddress(address.replace(/state=..../, 'state=0000'));
  await shell.openAddress(address);
  await expect(page.getByRole('button', { name: '계정 — haru@deungdae.kr' })).toBeVisible();
  await page.goto('about:blank');
  await shell.close();
});
