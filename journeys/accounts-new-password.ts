import { password, signIn, signUp, startVault, test } from './set-up/account-site';
import { expect } from './set-up/journey';

test.use({ hasMail: true });

test('who forgot their password sets another one by mail, which signs out every device', async ({
  accounts,
}) => {
  const email = 'haru@deungdae.kr';
  const first = await accounts.openDevice();
  await signUp(first, email);
  await expect(first.getByText('로 확인 메일을 보냈어요.')).toBeVisible();
  await first.goto(await accounts.mailedLink(email));
  await expect(first.getByText('이메일을 확인했어요.')).toBeVisible();
  await signIn(first, email);
  const feed = first.waitForEvent('websocket');
  await startVault(first, '일기', '문장');

  const second = await accounts.openDevice();
  await second.getByRole('textbox', { name: '이메일' }).fill(email);
  await second.getByRole('button', { name: '비밀번호를 잊었어요' }).click();
  await second.getByRole('button', { name: '재설정 메일 보내기' }).click();
  await expect(second.getByText('이 가입된 주소라면 메일을 보냈어요.')).toBeVisible();
  const link = await accounts.mailedLink(email);
  const setPassword = async (wanted: string) => {
    await second.goto(link);
    await second.getByRole('textbox', { name: '새 비밀번호' }).fill(wanted);
    await second.getByLabel('한 번 더').fill(wanted);
    await second.getByRole('button', { name: '비밀번호 바꾸기' }).click();
  };
  await setPassword('밝은 등대섬 1');
  await expect(second.getByText('비밀번호를 새로 정했어요.')).toBeVisible();

  await expect.poll(async () => (await feed).isClosed()).toBe(true);
  await first.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(first.getByRole('button', { name: '로그인', exact: true })).toBeVisible();

  await setPassword('남의 새 비밀번호');
  await expect(second.getByRole('alert')).toContainText('이미 쓴 링크예요.');
  await second.getByRole('button', { name: '취소' }).click();
  await signIn(second, email, password);
  await expect(second.getByRole('alert')).toHaveText('이메일이나 비밀번호가 맞지 않아요.');
  await signIn(second, email, '밝은 등대섬 1');
  await expect(second.getByRole('button', { name: '내 볼트' })).toBeFocused();
});
