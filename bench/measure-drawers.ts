import type { Browser } from '@playwright/test';

import { openPage, pickFolder } from './watched-page';

const watched = 4_000;

/** What an open drawer costs while the song plays on. */
export async function measureDrawers(
  browser: Browser,
  address: string,
): Promise<Map<string, string>> {
  const page = await openPage(browser, address, [['Inbox.md', 'short\n']]);
  const thread = await page.context().newCDPSession(page);
  await thread.send('Performance.enable');
  const busyTime = async () => {
    const { metrics } = await thread.send('Performance.getMetrics');
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000;
  };
  /** Of the page's thread, in ms for each of 60 frames a second. */
  const frameCost = async () => {
    const before = await busyTime();
    await page.waitForTimeout(watched);
    return ((await busyTime()) - before) / (watched * 0.06);
  };
  await pickFolder(page);
  await page.getByRole('button', { name: 'Flow', exact: true }).click();
  await page.getByRole('button', { name: '켜기', exact: true }).click();
  await page.waitForTimeout(4_000);

  const figures = new Map<string, string>();
  for (const name of ['화성', '리듬', '변화', '믹스', '악기', '효과']) {
    // The board beside it costs more or less as the song goes on.
    const closed = await frameCost();
    await page.getByRole('navigation', { name: '조작' }).getByRole('button', { name }).click();
    await page.waitForTimeout(500);
    const seen = await page.evaluateHandle(countNewElements);
    const open = await frameCost();
    const count = await seen.evaluate(({ added }) => added);
    await page.keyboard.press('Escape');
    const cost = Math.max(0, open - closed).toFixed(1);
    figures.set(`drawer ${name}, open`, `${cost} ms a frame, ${count} new elements`);
  }
  await page.context().close();
  return figures;
}

/** Runs in the page. */
function countNewElements(): { added: number } {
  const seen = { added: 0 };
  const drawer = document.querySelector('[role="dialog"]');
  const observer = new MutationObserver((changes) => {
    for (const { addedNodes } of changes) seen.added += addedNodes.length;
  });
  if (drawer) observer.observe(drawer, { childList: true, subtree: true });
  return seen;
}
