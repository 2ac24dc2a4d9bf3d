import type { Browser, Page } from '@playwright/test';

import { scrollOfLines } from './seeded-vault';
import { openPage, pickFolder } from './watched-page';

const rounds = 4;
const sentence = 'the quick brown fox jumps over the lazy dog ';

/**
 * How long keys take to their paint in a scroll of 10,000 lines, against the bare editor kit with the same text.
 * Nobody pauses, so the scroll is saved and indexed meanwhile. Both take turns: whatever else the computer does
 * hits them alike.
 */
export async function measureTyping(
  browser: Browser,
  address: string,
): Promise<Map<string, string>> {
  const page = await openPage(browser, address, [['10000.md', scrollOfLines(10_000)]]);
  const bare = await page.context().newPage();
  await bare.goto(`${address}/bare/index.html#10000`);
  await pickFolder(page);
  await page.getByRole('treeitem', { name: '10000', exact: true }).click();
  for (const each of [page, bare]) await each.locator('.cm-line').nth(20).click();

  const times = new Map<Page, number[]>([page, bare].map((each) => [each, []]));
  for (let round = 0; round < rounds; round++) {
    for (const [each, all] of times) all.push(...(await typeInto(each)));
  }
  const mean = (each: Page) => {
    const all = times.get(each) ?? [];
    return all.reduce((sum, time) => sum + time, 0) / all.length;
  };
  const [own, kit] = [mean(page), mean(bare)];
  await page.context().close();
  const figure = `${(own / kit).toFixed(2)} × (${own.toFixed(1)} ms, ${kit.toFixed(1)} ms)`;
  return new Map([['key to paint in 10,000 lines, against the bare kit', figure]]);
}

async function typeInto(page: Page): Promise<readonly number[]> {
  await page.bringToFront();
  await page.evaluate(() => void (bench.keys = []));
  for (const key of sentence.repeat(4)) {
    await page.keyboard.press(key === ' ' ? 'Space' : key, { delay: 20 });
  }
  return page.evaluate(() => bench.keys);
}
