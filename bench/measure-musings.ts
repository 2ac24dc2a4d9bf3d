import type { Browser } from '@playwright/test';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { startScriptedModel } from '../journeys/set-up/scripted-model';
import { watchPage, pickFolder } from './watched-page';

const turns = 7;
/** How long the model takes for the first letters of an answer, in ms. */
const firstLetters = 300;

/** How soon an answer begins on a model that answers one ask at a time, while a servant has it write a poem. */
export async function measureMusings(browser: Browser): Promise<Map<string, string>> {
  const model = await startScriptedModel({ oneAtATime: true });
  model.answer('시를 한 편 쓴다', { text: '{"title":"밤비","lines":['.repeat(200), pause: 20 });
  model.answer('[지킬 것]', { text: '그래.', pause: firstLetters / 2 });
  const poems = () => model.asks.filter(({ prompt }) => prompt.includes('시를 한 편 쓴다'));

  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('bench');
  const servant = { id: 'ari', name: '아리', agentId: 'ollama', gist: false };
  const servants = JSON.stringify({ data: { v: [servant] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', servants);
  await folder.write('일기.md', '문장.\n');
  await folder.choose();

  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addInitScript(watchPage);
  // The servant longs to write, and for nothing else.
  await context.addInitScript(() => {
    if (localStorage.getItem('vesk:servant-chatty') !== null) return;
    const at = Date.now();
    const want = { id: 'want', drive: 'fun', text: '시를 쓰고 싶다', alone: true, status: 'open' };
    const drives = { levels: { bond: 1, curious: 1, useful: 1, fun: 0 }, at };
    const wants = { ari: { drives, wants: [{ ...want, at }], lastForm: at } };
    localStorage.setItem('vesk-servant-wants-v1', JSON.stringify(wants));
    localStorage.setItem('vesk:servant-chatty', 'off');
  });
  const page = await context.newPage();
  await page.goto(shell.address);
  await pickFolder(page);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  const field = page.getByRole('textbox', { name: '아리에게 말하기' }).first();

  const medianWait = async (isReady: () => Promise<unknown>) => {
    const waits: number[] = [];
    for (let turn = 0; turn < turns; turn++) {
      await isReady();
      const answers = page.getByRole('log', { name: '대화' }).first().getByText('그래.');
      const before = await answers.count();
      await field.fill('졸려');
      const start = Date.now();
      await field.press('Enter');
      await answers.nth(before).waitFor();
      waits.push(Date.now() - start);
      await page.getByRole('button', { name: '보내기' }).first().waitFor();
    }
    return waits.toSorted((a, b) => a - b)[Math.floor(turns / 2)] ?? 0;
  };
  const alone = await medianWait(() => page.waitForTimeout(500));
  await page.evaluate(() => localStorage.setItem('vesk:servant-chatty', 'on'));
  const besides = await medianWait(async () => {
    const asked = poems().length;
    while (poems().length === asked || poems().at(-1)?.isCalledOff) await page.waitForTimeout(50);
  });
  await context.close();
  await shell.close();
  await model.close();
  return new Map([
    ['from Enter to the first letter', `${alone} ms`],
    ['the same while a poem is written', `${besides} ms (${(besides / alone).toFixed(2)} times)`],
  ]);
}
