import type { Page, Route } from '@playwright/test';

import { signIn, signUp, startVault, test } from './set-up/account-site';
import { startDesktopShell } from './set-up/desktop-shell';
import { expect } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

const email = 'haru@deungdae.kr';
const away = '지금은 못 받아요 — PC 에서 Vesk 데스크톱 창을 열고 로그인해 주세요.';
const unreachable = '우체통에 닿지 못했어요 — 인터넷을 확인해 주세요.';

/** The room that the stage shows, not the one beside it. */
const room = (page: Page) => page.getByRole('tabpanel', { name: '서번트' });

async function say(page: Page, text: string): Promise<void> {
  const field = room(page).getByRole('textbox', { name: '아리에게 말하기' });
  await field.fill(text);
  await field.press('Enter');
}

test('on the phone one talks with the servants of the desktop, as long as it is there', async ({
  accounts,
  browser,
}) => {
  const phone = await accounts.openDevice();
  await signUp(phone, email);
  await startVault(phone, '일기', '오늘.');
  await phone.getByRole('button', { name: '서번트', exact: true }).click();
  await phone.setViewportSize({ width: 390, height: 844 });
  await expect(room(phone)).toContainText(away);

  const model = await startScriptedModel();
  const shell = await startDesktopShell({
    VESK_SITE: accounts.origin,
    VESK_MODEL_SERVER: model.address,
  });
  const desktop = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(desktop, shell, folder);
  await desktop.getByRole('button', { name: '로그인', exact: true }).click();
  await signIn(desktop, email);
  await expect(desktop.getByRole('button', { name: `계정 — ${email}` })).toBeVisible();
  await desktop.keyboard.press('Escape');
  await desktop.getByRole('button', { name: '서번트', exact: true }).click();
  await room(desktop).getByRole('button', { name: '서번트 설정' }).click();
  await room(desktop).getByRole('tab', { name: '두뇌' }).click();
  await room(desktop).getByRole('button', { name: /^두뇌/ }).click();
  await desktop.getByRole('option', { name: '로컬 모델' }).click();
  await room(desktop).getByRole('button', { name: '대화하기' }).click();

  model.answer('방금 한 말]\n집에 가는 길이야', {
    text: '[기분:happy] 조심히 와. 비가 와.',
    pause: 30,
  });
  await say(phone, '집에 가는 길이야');
  await expect(room(phone)).toContainText('조심히 와. 비가 와.');
  await expect(room(desktop)).toContainText('집에 가는 길이야');
  await expect(room(desktop)).toContainText('폰에서');

  // An answer that was lost on the way is fetched. What never left the phone stays.
  await phone.context().setOffline(true);
  await say(phone, '들려?');
  await expect(room(phone)).toContainText(unreachable);
  await phone.context().setOffline(false);
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await phone.route('**/api/servant/ask', loseAnswer, { times: 1 });
  model.answer('방금 한 말]\n우산 챙길게', '[기분:happy] 잘했어.');
  await say(phone, '우산 챙길게');
  await expect(room(phone).getByText(unreachable)).toHaveCount(2);
  await expect(room(phone)).toContainText('잘했어.');
  await expect(room(phone).getByText(unreachable)).toHaveCount(1);

  // What is said at the desktop is there as soon as the phone has a network again.
  model.answer('방금 한 말]\n다녀왔어', '[기분:happy] 어서 와.');
  await phone.context().setOffline(true);
  await say(desktop, '다녀왔어');
  await expect(room(desktop)).toContainText('어서 와.');
  await phone.context().setOffline(false);
  await expect(room(phone)).toContainText('어서 와.');
  await expect(room(phone)).toContainText('들려?');

  model.answer('방금 한 말]\n끝없이', {
    text: '하염없이 길게 이어지는 이야기를 하나',
    end: 'hanging',
  });
  await say(phone, '끝없이 말해 줘');
  await expect(room(desktop)).toContainText('하염없이');
  await room(phone).getByTitle('기다리지 않기').click();
  await expect(room(phone)).toContainText('멈췄어요 — PC 는 답을 마저 받을 수 있어요.');
  await say(phone, '거기 있어?');
  await expect(room(phone)).toContainText('지금 다른 말에 답하는 중이에요.');
  await room(desktop).getByRole('button', { name: '멈추기' }).click();
  await expect(room(desktop)).toContainText('멈췄어요.');

  await say(phone, '끝없이 또');
  await expect(room(desktop)).toContainText('끝없이 또');
  await shell.breakDown();
  await expect(room(phone)).toContainText(away);
  await say(phone, '없어?');
  await expect(room(phone).getByText(away)).toHaveCount(2);
  await desktop.close();
  await shell.close();
  await model.close();
});
