import type { Browser, Page } from '@playwright/test';

import { scrollOfLines, seededVault } from './seeded-vault';
import { openPage, pickFolder } from './watched-page';

const rounds = 15;

/**
 * How long a vault of 1,000 scrolls takes to open again, until the cursor stands in the scroll that the user was at,
 * against the framework and the bare editor kit with the same text. Both take turns: whatever else the computer does
 * hits them alike.
 */
export async function measureOpening(
  browser: Browser,
  address: string,
): Promise<Map<string, string>> {
  const scrolls = [...seededVault(1_000), ['100.md', scrollOfLines(100)] as const];
  const page = await openPage(browser, address, scrolls);
  await pickFolder(page);
  await page.getByRole('treeitem', { name: '100', exact: true }).click();
  await page.waitForTimeout(8_000); // until the index is remembered

  const [own, bare] = [`${address}/workspace`, `${address}/bare/index.html#100`];
  const times = new Map<string, number[]>([own, bare].map((place) => [place, []]));
  for (let round = 0; round < rounds; round++) {
    for (const [place, all] of times) all.push(await timeToCursor(page, place));
  }
  await page.context().close();
  const middle = (place: string) =>
    times.get(place)?.toSorted((one, other) => one - other)[Math.floor(rounds / 2)] ?? 0;
  const figure = `${(middle(own) / middle(bare)).toFixed(2)} × (${Math.round(middle(own))} ms, ${Math.round(middle(bare))} ms)`;
  return new Map([['until the cursor stands, against the bare kit', figure]]);
}

async function timeToCursor(page: Page, place: string): Promise<number> {
  // A page that is left for the next one takes its time to end.
  await page.goto('about:blank');
  await page.waitForTimeout(200);
  await page.goto(place);
  await page.waitForFunction(() => bench.cursor > 0);
  const time = await page.evaluate(() => bench.cursor);
  await page.waitForTimeout(800);
  return time;
}
