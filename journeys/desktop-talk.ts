import { join } from 'node:path';

import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { installScriptedAgent } from './set-up/scripted-agent';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

test('a servant answers on a model of this computer, and stops when told to', async ({ page }) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(page, shell, folder);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  await expect(page.getByRole('complementary', { name: '서번트 목록' })).toContainText('Codex');
  expect(await folder.read('.vesk/settings/vesk-servants-v1.json')).toBeUndefined();

  const stage = page.getByRole('tabpanel', { name: '서번트' });
  await stage.getByRole('button', { name: '서번트 설정' }).click();
  await stage.getByRole('tab', { name: '두뇌' }).click();
  await stage.getByRole('button', { name: /^두뇌/ }).click();
  await page.getByRole('option', { name: '로컬 모델' }).click();
  await stage.getByRole('button', { name: '대화하기' }).click();

  const field = stage.getByRole('textbox', { name: '아리에게 말하기' });
  await expect(field).toBeFocused();
  const talk = stage.getByRole('log', { name: '대화' });
  const say = async (text: string) => {
    await field.fill(text);
    await field.press('Enter');
  };
  model.answer('방금 한 말]\n안녕', { text: '[기분:happy] 안녕! 반가워.', pause: 30 });
  await say('안녕');
  await expect(talk).toContainText('안녕! 반가워.');
  await expect(talk).not.toContainText('기분');
  await page.reload();
  await expect(talk).toContainText('안녕! 반가워.');

  model.answer('방금 한 말]\n끝없이', {
    text: '하염없이 길게 이어지는 이야기를 하나',
    end: 'hanging',
  });
  await say('끝없이 말해 줘');
  await expect(talk).toContainText('하염없이');
  await say('그만');
  await stage.getByRole('button', { name: '멈추기' }).dblclick();
  await expect(talk).toContainText('멈췄어요.');
  await expect(field).toHaveValue('그만');
  await expect.poll(() => model.asks.at(-1)?.isCalledOff).toBe(true);

  // Its server opens its thoughts for it, so that only their end is seen: first where it sums up what is meant.
  const thought = '인사를 하네. 뭐라고 할까. 짧게 하자. 밝게 하자. 하나만 묻자. 됐다.\n</think>\n';
  model.answer('"핵심":', `${thought}{"뜻":"인사"}`);
  model.answer('방금 한 말]\n좋은 아침', `${thought}[기분:행복] 좋은 아침이야! (기분: happy)`);
  await say('좋은 아침');
  await expect(talk.getByText('좋은 아침이야!', { exact: true })).toBeVisible();
  await expect(talk).not.toContainText('뭐라고');
  // The sidebar shows the same talk: those who listen hear it once.
  await expect(page.getByRole('status').getByText('아리: 좋은 아침이야!')).toHaveCount(1);

  await say('끝없이 또');
  await expect.poll(() => model.asks.at(-1)?.prompt).toContain('방금 한 말]\n끝없이 또');
  const start = Date.now();
  await shell.close();
  expect(Date.now() - start).toBeLessThan(5_000);
  await page.goto('about:blank');
  await model.close();
});

test('a servant answers through a program, which gets the message as text alone', async ({
  page,
}) => {
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: 'http://127.0.0.1:9/v1' });
  const runs = await installScriptedAgent(join(shell.home, 'programs'), 'claude', {
    '[지킬 것]': { text: '[기분:smug] 그런 건 안 통해.' },
  });
  const folder = shell.makeFolder('내 볼트');
  await folder.write('일기.md', '문장.\n');
  await openVault(page, shell, folder);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: '서번트' });
  const field = stage.getByRole('textbox', { name: '아리에게 말하기' });
  await field.fill('$(touch x) `touch y`');
  await field.press('Enter');
  const talk = stage.getByRole('log', { name: '대화' });
  await expect(talk).toContainText('그런 건 안 통해.');
  const answer = (await runs()).at(-1);
  expect(answer?.prompt).toContain('$(touch x) `touch y`');
  expect(answer?.arguments.join(' ')).not.toContain('touch');
  expect(answer?.files).toEqual([]);
  await page.goto('about:blank');
  await shell.close();
});
