import { setTimeout as wait } from 'node:timers/promises';

import type { Browser, Page } from '@playwright/test';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import type { Folder } from '../journeys/set-up/folders';
import { startScriptedModel } from '../journeys/set-up/scripted-model';
import { pickFolder, watchPage } from './watched-page';

const path = '.vesk/data/servant-memory.json';

/** What so many memories cost beside the talk: to tidy them, to draw their links and to write one more. */
export async function measureMemory(browser: Browser, count: number): Promise<Map<string, string>> {
  const model = await startScriptedModel({ models: ['scripted', 'scripted-embed'] });
  const shell = await startDesktopShell({ VESK_MODEL_SERVER: model.address });
  const folder = shell.makeFolder('bench');
  await folder.write('Inbox.md', '문장\n');
  await folder.write(path, memoryFile(count));
  await folder.choose();
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addInitScript(watchPage);
  const page = await context.newPage();
  await page.goto(shell.address);
  await pickFolder(page);
  await page.getByRole('treeitem').first().waitFor();

  const figures = new Map<string, string>();
  const note = async (name: string, step: () => Promise<void>) => {
    await page.evaluate(() => (bench.longestTask = 0));
    const start = performance.now();
    await step();
    const time = Math.round(performance.now() - start);
    await wait(500); // until the page has heard of its own tasks
    const longest = await page.evaluate(() => bench.longestTask);
    figures.set(name, `${time} ms, longest task ${Math.round(longest)} ms`);
  };
  await note('tidied, with a model’s scores', async () => {
    await page.getByRole('button', { name: '서번트', exact: true }).click();
    await written(folder, '"into"');
  });
  await note('their links drawn', async () => {
    await page.getByRole('button', { name: '서번트 설정' }).first().click();
    await page.getByRole('tab', { name: '기억' }).click();
    await page.getByText(/^이름 [1-9]/).waitFor();
  });
  await note('one more written', () => writeMemory(page, folder));
  await context.close();
  await shell.close();
  await model.close();
  return figures;
}

async function writeMemory(page: Page, folder: Folder): Promise<void> {
  // Not by its role: the test's own search among 2,000 rows would take 3 s.
  await page.locator('[aria-label="기억 직접 적기"]').fill('새로 적은 것');
  await page.keyboard.press('Enter');
  await written(folder, '새로 적은 것');
}

async function written(folder: Folder, text: string): Promise<void> {
  while (!(await folder.read(path))?.includes(text)) await wait(5);
}

const syllables =
  '가나다라마바사아자차카타파하거너더러머버서어저처커터퍼허고노도로모보소오조초코토';
const nameOf = (index: number): string =>
  [index, index / syllables.length]
    .map((place) => syllables[Math.floor(place) % syllables.length])
    .join('');

/** Each place is in eight of them, as people and places are; the last two say the same. */
const memoryFile = (count: number): string =>
  JSON.stringify({
    version: 1,
    memories: Object.fromEntries(
      Array.from({ length: count }, (_, index) => {
        const thing = Math.min(index, count - 2);
        const text = `사용자는 ${nameOf(Math.floor(thing / 8))}숲에서 ${nameOf(thing)}새를 찾는다`;
        return [`mem_${index}`, { text, at: index + 1, kind: 'like' }];
      }),
    ),
  });
