import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

test('a liked answer is remembered until it isn’t liked any more, and one asked for again with the new one', async ({
  page,
}) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('볼트');
  const servants = [{ id: 'ari', name: '아리', agentId: 'ollama' }];
  await folder.write(
    '.vesk/settings/vesk-servants-v1.json',
    JSON.stringify({ data: { v: JSON.stringify(servants) } }),
  );
  model.answer('[지킬 것]', '[기분:happy] 첫 번째 답이야.');
  await openVault(page, shell, folder);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const room = page.getByRole('tabpanel', { name: '서번트' });
  await room.getByRole('textbox', { name: '아리에게 말하기' }).fill('아무 말이나 해 봐');
  await page.keyboard.press('Enter');
  await expect(room.getByText('첫 번째 답이야.')).toBeVisible();

  const items = async () => {
    const file = await folder.read('.vesk/data/servant-feedback.json');
    return Object.values<Record<string, unknown>>(file ? JSON.parse(file).items : {});
  };
  const like = room.getByRole('button', { name: '좋아요' });
  await like.click();
  await expect(like).toHaveAttribute('aria-pressed', 'true');
  await expect.poll(items).toMatchObject([{ reaction: 'like', said: '아무 말이나 해 봐' }]);
  await like.click();
  await expect(like).toHaveAttribute('aria-pressed', 'false');
  await expect.poll(items).toEqual([]);

  model.answer('[지킬 것]', '[기분:happy] 두 번째 답이지.');
  await room.getByRole('button', { name: '다시 받기' }).click();
  await expect(room.getByText('두 번째 답이지.')).toBeVisible();
  await expect
    .poll(items)
    .toMatchObject([{ reaction: 'retry', reply: '첫 번째 답이야.', note: '두 번째 답이지.' }]);

  // The settings tell the same.
  await room.getByRole('button', { name: '서번트 설정' }).click();
  await room.getByRole('tab', { name: '기억' }).click();
  await room.getByRole('tab', { name: '다시 받기 1' }).click();
  await expect(room.getByText('다시 받은 답: 두 번째 답이지.')).toBeVisible();
  await room.getByRole('button', { name: '지우기' }).click();
  await room.getByRole('button', { name: '지우기?' }).click();
  await expect.poll(items).toEqual([]);

  // What stands in a field that nobody has left outlives the window.
  await room.getByRole('textbox', { name: '별칭' }).fill('등대지기');
  await page.goto('about:blank');
  await expect
    .poll(() => folder.read('.vesk/settings/vesk-servants-v1.json'))
    .toContain('등대지기');
  await shell.close();
  await model.close();
});
