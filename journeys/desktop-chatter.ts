import '~/base/desktop-door';

import { startDesktopShell } from './set-up/desktop-shell';
import { expect, test } from './set-up/journey';
import { startScriptedModel } from './set-up/scripted-model';
import { openVault } from './set-up/workspace';

const greeting = '오늘 처음으로 사용자가 컴퓨터 앞에 있는 것을 봤다.';

test('a servant on the desktop thinks, and says it', async ({ page }) => {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const thought = { text: '오늘도 와 줬네', source: 'event', quick: true, topic: '인사' };
  model.answer('속생각을 서로 다르게 세 개', ({ prompt }) =>
    JSON.stringify({ thoughts: prompt.includes(greeting) ? [thought] : [] }),
  );
  model.answer('"ratings"', '{"ratings":[{"i":1,"score":5}]}');
  model.answer('[지킬 것]', '왔구나! 기다렸어.');
  const folder = shell.makeFolder('내 볼트');
  const servant = { id: 'ari', name: '아리', agentId: 'ollama' };
  const list = JSON.stringify({ data: { v: [servant] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', list);
  await openVault(page, shell, folder);
  const opened = shell.nextWindow();
  await page.evaluate((who) => veskDesktop?.setMascotVisible?.(who, true), servant);
  const figure = await page.context().newPage();
  await figure.goto(await opened);

  // It leaves the user some seconds to arrive.
  await page.getByRole('tab', { name: '대화' }).click();
  await expect(page.getByText('왔구나! 기다렸어.').first()).toBeVisible({ timeout: 40_000 });
  const said = model.asks.findLast(({ prompt }) => prompt.includes('[지킬 것]'));
  expect(said?.prompt).toContain(`이런 생각이 들었다: "${thought.text}"`);
  await figure.close();
  await page.goto('about:blank');
  await shell.close();
  await model.close();
});
