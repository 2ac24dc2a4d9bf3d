import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

test('a servant conducts the music', async ({ page }) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const plan = { section: 'build', tension: 70, drums: 'rest', say: '간다' };
  model.answer('지금 흐르는 음악을 지휘한다', JSON.stringify(plan));
  await openVault(page, shell, shell.makeFolder('지휘'));
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: 'Flow' });
  await stage.getByRole('button', { name: '새 곡 — 무작위' }).click();
  await stage.getByRole('button', { name: /^리듬/ }).click();
  await stage.getByRole('slider', { name: '빠르기' }).fill('200');
  await stage.getByRole('button', { name: '시험' }).click();
  const conducts = stage.getByRole('switch', { name: '서번트 지휘' });
  await conducts.click();
  await stage.getByRole('button', { name: '켜기' }).click();
  const words = stage.getByText('지금: 늘리기, 긴장 70, 조 그대로 — "간다"');
  await expect(words).toBeVisible();
  await conducts.click();
  await expect(words).toBeHidden();
  await page.goto('about:blank');
  await shell.close();
  await model.close();
});
