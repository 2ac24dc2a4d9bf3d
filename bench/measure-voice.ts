import type { Browser } from '@playwright/test';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { startScriptedModel } from '../journeys/set-up/scripted-model';
import { startScriptedVoice } from '../journeys/set-up/scripted-voice';
import { pickFolder } from './watched-page';

/** So often the mouth follows the voice, in ms: by this its timer is known. */
const tick = 40;

/** How long scripts take to read the shape of a mouth from a voice. */
export async function measureVoice(browser: Browser): Promise<Map<string, string>> {
  const model = await startScriptedModel();
  const voice = await startScriptedVoice();
  const shell = await startDesktopShell({
    VESK_MODEL_SERVER: model.address,
    VESK_SPEECH_SERVER: voice.address,
  });
  const folder = shell.makeFolder('vault');
  const servant = { id: 'ari', name: '아리', agentId: 'ollama', gist: false };
  const sound = { voice: 'compatible', styleId: null, speed: 1, autoSpeak: true };
  const servants = JSON.stringify({ data: { v: [{ ...servant, voice: sound }] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', servants);
  model.answer('[지킬 것]', '아주 긴 이야기를 하나 할게, '.repeat(8));

  const context = await browser.newContext();
  const page = await context.newPage();
  await page.addInitScript((period) => {
    const times: number[] = [];
    Object.assign(globalThis, { times });
    const start = globalThis.setInterval;
    const measured = (step: () => void, ms?: number) =>
      start(() => {
        const before = performance.now();
        step();
        if (ms === period) times.push(performance.now() - before);
      }, ms);
    Object.assign(globalThis, { setInterval: measured });
  }, tick);
  await folder.choose();
  await page.goto(shell.address);
  await pickFolder(page);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const stage = page.getByRole('tabpanel', { name: '서번트', exact: true });
  const field = stage.getByRole('textbox', { name: '아리에게 말하기' });
  await field.fill('이야기 하나 해 줘');
  await field.press('Enter');
  await stage.getByText('읽는 중').waitFor();
  await page.waitForTimeout(5_000);
  const times = await page.evaluate((): readonly number[] => Reflect.get(globalThis, 'times'));
  const sorted = times.toSorted((one, other) => one - other);
  await context.close();
  await shell.close();
  await Promise.all([model.close(), voice.close()]);
  const at = (share: number) => (sorted[Math.floor(sorted.length * share)] ?? NaN).toFixed(2);
  return new Map([['the mouth follows a voice, one step', `${at(0.5)} ms (95 %: ${at(0.95)} ms)`]]);
}
