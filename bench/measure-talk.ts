import type { Browser, Page } from '@playwright/test';

import { runPool } from '~/base/pool';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { startScriptedModel } from '../journeys/set-up/scripted-model';
import { seededVault } from './seeded-vault';
import { pickFolder, settled, watchPage } from './watched-page';

/** What an answer's prompt holds, and no other. */
const answers = '[지킬 것]';

/**
 * How long a servant prepares when all that it asks is answered at once, how soon its answer begins otherwise, and
 * what each piece of an answer costs the page.
 */
export async function measureTalk(browser: Browser, count: number): Promise<Map<string, string>> {
  const model = await startScriptedModel();
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('bench');
  await runPool([...seededVault(count)], 32, ([path, text]) => folder.write(path, text));
  const servant = { id: 'ari', name: '아리', agentId: 'ollama', personality: '다정하다.' };
  const servants = JSON.stringify({ data: { v: [servant] } });
  await folder.write('.vesk/settings/vesk-servants-v1.json', servants);
  await folder.choose();

  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addInitScript(watchPage);
  const page = await context.newPage();
  await page.goto(shell.address);
  await pickFolder(page);
  await settled(page);
  await page.getByRole('button', { name: '서번트', exact: true }).click();
  await page.getByRole('textbox', { name: '아리에게 말하기' }).first().waitFor();

  const figures = new Map<string, string>();
  for (const memories of [100, 1_000]) {
    await folder.write('.vesk/data/servant-memory.json', memoryFile(memories));
    await page.waitForTimeout(2_000); // the page has read it
    const times: number[] = [];
    for (let turn = 0; turn < 5; turn++) {
      let asked = 0;
      model.answer(answers, () => {
        asked = Date.now();
        return `그럼 ${turn}번째 이야기를 이어서 해 보자.`;
      });
      const start = await say(page, '오늘은 뭘 하면 좋을까');
      await finished(page);
      times.push(asked - start);
    }
    const [, , median = 0] = times.toSorted((a, b) => a - b);
    figures.set(`from Enter to the prompt, ${memories} memories`, `${median} ms`);
  }

  // Everything that is asked takes as long as the first words of an answer do.
  const pause = 100;
  model.answer('', { text: '{}', pause });
  model.answer(answers, { text: '그럼 산책을 하러 가 보자. 날이 좋아.', pause: 0.4 * pause });
  const start = await say(page, '심심해');
  await page.getByText('그럼 산책').first().waitFor();
  const wait = (await page.evaluate(() => Date.now())) - start;
  figures.set('from Enter to the first words', `${(wait / (4 * pause)).toFixed(1)} model asks`);
  await finished(page);

  const client = await context.newCDPSession(page);
  await client.send('Performance.enable');
  const busy = async () => {
    const { metrics } = await client.send('Performance.getMetrics');
    return 1_000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
  };
  for (const letters of [1_000, 4_000]) {
    model.answer(answers, '끝없이 이어지는 이야기 '.repeat(letters / 13));
    const before = await busy();
    await say(page, '길게 말해 줘');
    await finished(page);
    const each = ((await busy()) - before) / (letters / 4);
    figures.set(`each piece of an answer of ${letters} letters`, `${each.toFixed(2)} ms`);
  }
  await context.close();
  await shell.close();
  await model.close();
  return figures;
}

const memoryFile = (count: number): string =>
  JSON.stringify({
    version: 1,
    memories: Object.fromEntries(
      Array.from({ length: count }, (_, index) => [
        `mem_${index}`,
        { text: `사용자는 ${index}번 길에 있는 가게를 좋아한다`, at: index + 1, kind: 'like' },
      ]),
    ),
  });

declare global {
  /** When Enter was pressed, as everybody's clock tells it. */
  var enteredAt: number;
}

/** Says something to the servant. Returns when. */
async function say(page: Page, text: string): Promise<number> {
  await page.getByRole('textbox', { name: '아리에게 말하기' }).first().fill(text);
  await page.evaluate(() =>
    window.addEventListener('keydown', () => (globalThis.enteredAt = Date.now()), {
      capture: true,
      once: true,
    }),
  );
  await page.keyboard.press('Enter');
  return page.evaluate(() => enteredAt);
}

/** Waits until the servant can be talked to again. */
async function finished(page: Page): Promise<void> {
  await page.waitForTimeout(300);
  await page
    .getByRole('button', { name: '멈추기' })
    .first()
    .waitFor({ state: 'hidden', timeout: 0 });
}
