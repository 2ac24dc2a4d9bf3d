import { signInAtGoogle, test } from './set-up/google';
import { expect } from './set-up/journey';
import { startPhoneApp } from './set-up/phone';

test('the app on a phone signs in with Google in the phone’s browser', async ({
  browser,
  accounts,
  google,
}) => {
  const phone = await startPhoneApp(browser, accounts.origin);
  const { page, shell } = phone;
  await page.goto('/workspace');
  const signIn = page.getByRole('button', { name: '구글로 계속하기' });
  await signIn.click();
  await expect.poll(() => shell.records.visits.length).toBe(1);
  const [launch = ''] = shell.records.visits;
  const visitor = await accounts.openDevice();
  const link = await signInAtGoogle(visitor, launch, google);
  // Any page can make a link to the app up.
  shell.takeLink(link.replace(/state=..../, 'state=0000'));
  await phone.leaveAndReturn();
  await expect(signIn).toBeEnabled();
  shell.takeLink(link);
  await phone.leaveAndReturn();
  await expect(signIn).toBeHidden();
  await expect(page.getByRole('button', { name: '새 볼트 만들기' })).toBeVisible();
  await phone.close();
});
