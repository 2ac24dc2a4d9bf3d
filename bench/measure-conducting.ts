import type { Browser } from '@playwright/test';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { startScriptedModel } from '../journeys/set-up/scripted-model';
import { countLateNotes } from './measure-flow';
import { pickFolder } from './watched-page';

/** Whether servants disturb the music. */
export async function measureConducting(browser: Browser): Promise<Map<string, string>> {
  const model = await startScriptedModel();
  model.answer('지금 흐르는 음악을 지휘한다', '{"section":"build","tension":70}');
  model.answer('[지킬 것]', { text: '끝없이 이어지는 이야기 '.repeat(100), pause: 20 });
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('bench');
  const servant = { id: 'ari', name: '아리', agentId: 'ollama' };
  const servants = JSON.stringify({ data: { v: [servant] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', servants);
  await folder.choose();
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addInitScript(countLateNotes);
  const page = await context.newPage();
  await page.goto(shell.address);
  await pickFolder(page);
  const click = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await click('Flow');
  await click('시험');
  for (const name of ['연주 기록', '서번트 지휘']) {
    await page.getByRole('switch', { name }).click();
  }
  await click('켜기');
  await page.waitForTimeout(3_000);
  await page.evaluate(() => void (lateNotes = 0));
  for (let turn = 0; turn < 3; turn += 1) {
    await page.getByRole('textbox', { name: '아리에게 말하기' }).first().fill('이야기해 줘');
    await page.keyboard.press('Enter');
    await page.waitForTimeout(6_000);
  }
  const late = await page.evaluate(() => lateNotes);
  await context.close();
  await shell.close();
  await model.close();
  return new Map([['late notes while a servant conducts and another answers', String(late)]]);
}
