import { expect } from './set-up/journey';
import { test } from './set-up/phone';
import { editor, treeItem } from './set-up/workspace';

const day = (ahead: number) => {
  const date = new Date();
  date.setDate(date.getDate() + ahead);
  return `${date.getMonth() + 1}-${date.getDate()}`;
};

test('the phone keeps long scrolls, rings for plans and shows them in its widgets', async ({
  phone,
}) => {
  const { page, asked, shell } = phone;
  const { alarms, widgets } = shell.records;
  const folder = phone.makeFolder('내 볼트');
  const long = 'a'.repeat(99).concat('\n').repeat(655); // 36 bytes less than one piece
  await folder.write('일정.md', `- 회의 %${day(1)} 9:00\n`);
  await folder.write('긴 글.md', long);
  await phone.openVault(folder);
  await expect.poll(() => alarms.length).toBe(1);
  expect(alarms[0]).toMatchObject({ alarms: [{ title: '회의', text: '09:00' }] });
  expect(widgets).toHaveLength(1);

  await page.getByRole('button', { name: '왼쪽 사이드바' }).click();
  await treeItem(page, '긴 글').click();
  await editor(page).click({ position: { x: 40, y: 10 } });
  await page.keyboard.press('Control+Home');
  const typed = 'b'.repeat(37);
  await page.keyboard.insertText(typed);
  await expect.poll(() => folder.read('긴 글.md')).toBe(typed + long);
  const pieces = asked.filter((action) => action === 'writeChunk');
  expect(pieces).toHaveLength(2);

  await phone.leaveAndReturn();
  await page.waitForTimeout(2_000); // long enough for the alarms to be sent again
  expect(alarms).toHaveLength(1);
  expect(widgets).toHaveLength(1);
  await folder.write('일정.md', `- 회의 %${day(1)} 10:00\n`);
  await expect.poll(() => alarms.length).toBe(2);

  shell.records.widgetTap = { day: '2030-01-31', compose: true };
  await phone.leaveAndReturn();
  await expect(page.getByRole('tabpanel', { name: '캘린더' })).toBeVisible();
  await expect(page.getByRole('textbox', { name: '일정 이름' })).toBeFocused();
});

test('an account’s vault moves to where the phone’s other apps see it, once the user allows it', async ({
  phone,
}) => {
  const { page } = phone;
  const ask = async (action: string, input: Record<string, unknown>) =>
    Object(JSON.parse(await phone.shell.answer(JSON.stringify({ action, input })))).result;
  const owner = '0b7c3c8e-6a4e-4a53-9c54-0d2f5f1f4c11';
  const { key } = await ask('managed', { owner, id: 'vault_01', name: '내 볼트' });
  const write = (path: string, text: string) =>
    ask('writeSmall', { key, path, expected: null, data: Buffer.from(text).toString('base64') });
  await write('.vesk/vault.json', '{"id":"vault_01","name":"내 볼트"}');
  await write('일기.md', '첫 문장.\n');
  await ask('remember', { key, name: '내 볼트' });

  await page.goto('/workspace');
  const offer = page.getByRole('dialog', { name: '휴대폰 폴더에 저장' });
  await offer.getByRole('button', { name: '켜기' }).click();
  const shared = phone.makeFolder('Documents/Vesk/내 볼트');
  await expect.poll(() => shared.read('일기.md')).toBe('첫 문장.\n');
  await page.getByRole('button', { name: '왼쪽 사이드바' }).click();
  await treeItem(page, '일기').click();
  await expect(editor(page)).toHaveText('첫 문장.');
  await page.reload();
  await expect(editor(page)).toHaveText('첫 문장.');
  await expect(offer).toBeHidden();
});

test('the last words before the app ends are there when it opens again', async ({ phone }) => {
  const { page } = phone;
  const folder = phone.makeFolder('내 볼트');
  await folder.write('일기.md', '첫 문장.\n');
  await phone.openVault(folder);
  await page.getByRole('button', { name: '왼쪽 사이드바' }).click();
  await treeItem(page, '일기').click();
  await editor(page).click({ position: { x: 40, y: 10 } });
  await page.keyboard.press('Control+Home');
  await page.keyboard.insertText('새 ');
  await page.reload();
  await page.getByRole('button', { name: '켜기' }).click();
  await expect(editor(page)).toHaveText('새 첫 문장.');
  await expect.poll(() => folder.read('일기.md')).toBe('새 첫 문장.\n');
});
