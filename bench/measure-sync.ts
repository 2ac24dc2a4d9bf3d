import type { Browser, Page } from '@playwright/test';

import { startAccountSite } from './account-site';
import { seededVault } from './seeded-vault';
import { openPage, pickFolder } from './watched-page';

const person = { email: 'bench@vesk.example', password: 'bench password' };
const identity = JSON.stringify({ id: 'bench-vault', name: '동기화' });
const rounds = 7;

/** Brings a vault with so many scrolls from one browser to another, then writes in it. */
export async function measureSync(browser: Browser, count: number): Promise<Map<string, string>> {
  const site = await startAccountSite();
  const figures = new Map<string, string>();
  const scrolls = seededVault(count).set('글.md', '첫 줄\n').set('.vesk/vault.json', identity);
  const one = await openPage(browser, site.origin, scrolls);
  await enter(one, 'sign-up');
  await pickFolder(one);
  // All files are compared before the first one moves, and the user sees what is to come.
  await one.getByRole('button', { name: /^계정 — / }).click();
  const start = one.getByRole('button', { name: '동기화 시작' });
  await start.waitFor({ timeout: 0 });
  const sent = lastAnswer(one);
  await start.click();
  note('first sync, sending', await sent);
  await one.keyboard.press('Escape');

  const other = await (await browser.newContext()).newPage();
  await other.goto(`${site.origin}/workspace`);
  await enter(other, 'sign-in');
  const received = lastAnswer(other);
  await other.getByRole('button', { name: '동기화' }).click();
  note('first sync, receiving', await received);

  for (const page of [one, other]) {
    await page.getByRole('treeitem', { name: '글', exact: true }).click();
    await page.locator('.cm-content').click();
  }
  const stored: number[] = [];
  const seen: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const word = `낱말${round}`;
    const committed = one.waitForResponse(/\/commit$/);
    const shown = other.locator('.cm-content', { hasText: word }).waitFor();
    await one.keyboard.type(word);
    const typed = performance.now();
    await Promise.all([
      committed.then(() => stored.push(performance.now() - typed)),
      shown.then(() => seen.push(performance.now() - typed)),
    ]);
    await one.waitForTimeout(1_000);
  }
  note('from a key until the site has it', middle(stored));
  note('from a key until another browser shows it', middle(seen));
  await Promise.all([one.context().close(), other.context().close()]);
  await site.close();
  return figures;

  function note(name: string, time: number): void {
    figures.set(name, `${Math.round(time).toLocaleString('en')} ms`);
  }
}

/** Signs in, and finds the application knowing it. */
async function enter(page: Page, way: 'sign-up' | 'sign-in'): Promise<void> {
  await page.evaluate(
    ([action, body]) =>
      fetch(`/api/auth/${action}/email`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body,
      }),
    [way, JSON.stringify(person)] as const,
  );
  await page.reload();
}

/** How long it takes from now until the site has answered for the last time, before some seconds of silence. */
async function lastAnswer(page: Page): Promise<number> {
  const start = performance.now();
  let last = start;
  const hear = (answer: { url(): string }) => {
    if (answer.url().includes('/api/sync/')) last = performance.now();
  };
  page.on('response', hear);
  while (last === start || performance.now() - last < 4_000) await page.waitForTimeout(200);
  page.off('response', hear);
  return last - start;
}

const middle = (times: readonly number[]): number =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0;
