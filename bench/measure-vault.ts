import type { Browser, Page } from '@playwright/test';

import { scrollOfLines, seededVault } from './seeded-vault';
import { openPage, pickFolder, settled } from './watched-page';

/** Opens a vault with so many scrolls for the first time and again, then writes in it. */
export async function measureVault(
  browser: Browser,
  address: string,
  count: number,
): Promise<Map<string, string>> {
  const longScrolls = [100, 10_000].map((lines) => [`${lines}.md`, scrollOfLines(lines)] as const);
  const page = await openPage(browser, address, [...seededVault(count), ...longScrolls]);
  const figures = new Map<string, string>();
  const note = (name: string, time: number) => figures.set(name, `${Math.round(time)} ms`);
  note('first screen', await page.evaluate(() => bench.screen));

  const pickedAt = await pickFolder(page);
  const first = await settled(page);
  note('first opening, until the list shows', first.list - pickedAt);
  note('first opening, until all is indexed', first.indexed - pickedAt);
  note('longest task meanwhile (0: none over 50 ms)', first.longestTask);
  await page.waitForTimeout(4_000); // the index is remembered some seconds later

  await page.reload();
  const again = await settled(page);
  note('opened again, until the list shows', again.list);
  note('opened again, until all is indexed', again.indexed);
  note('longest task meanwhile (0: none over 50 ms)', again.longestTask);

  for (const lines of ['100', '10000']) {
    const times = await typeInto(page, lines);
    const at = (share: number) => (times[Math.floor(times.length * share)] ?? 0).toFixed(1);
    figures.set(`key to paint, ${lines} lines`, `${at(0.5)} ms, one in twenty ${at(0.95)} ms`);
  }
  figures.set('memory', `${await usedMemory(page)} MB`);
  await page.context().close();
  return figures;
}

/** Types into the middle of a scroll, and returns the times from key to paint in order of length. */
async function typeInto(page: Page, scroll: string): Promise<number[]> {
  await page.getByRole('treeitem', { name: scroll, exact: true }).click();
  await page
    .getByRole('tabpanel', { name: scroll, exact: true })
    .locator('.cm-line')
    .nth(20)
    .click();
  await page.evaluate(() => void (bench.keys = []));
  for (const key of 'the quick brown fox jumps over the lazy dog '.repeat(5)) {
    await page.keyboard.press(key === ' ' ? 'Space' : key, { delay: 20 });
  }
  return (await page.evaluate(() => bench.keys)).toSorted((one, other) => one - other);
}

async function usedMemory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return Math.round(usedSize / 1_000_000);
}
