import type { Browser, CDPSession, Page } from '@playwright/test';

import { residentBytes } from './resident-bytes';
import { scrollOfLines } from './seeded-vault';
import { soundSeconds } from './sound-thread';
import { openPage, pickFolder } from './watched-page';

declare global {
  /** Notes that were started after their time. */
  var lateNotes: number;
  /** When the first note is heard, in ms since the page began to load. */
  var firstNote: number;
}

const listening = 10_000;

/** What Flow costs those who write beside it. */
export async function measureFlow(browser: Browser, address: string): Promise<Map<string, string>> {
  const page = await openPage(browser, address, [
    ['10000.md', scrollOfLines(10_000)],
    ['Inbox.md', 'short\n'],
  ]);
  await page.addInitScript(countLateNotes);
  await page.reload();
  await pickFolder(page);
  const system = await browser.newBrowserCDPSession();
  const thread = await page.context().newCDPSession(page);
  await thread.send('Performance.enable', { timeDomain: 'threadTicks' });
  const click = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const figures = new Map<string, string>();

  await openScroll(page, 'Inbox');
  await page.waitForTimeout(5_000);
  const before = await processorShare(system, page);

  await click('Flow');
  const pressed = await page.evaluate(() => performance.now());
  await click('켜기');
  await page.waitForTimeout(3_000);
  const heard = await page.evaluate(() => firstNote);
  figures.set('from play to the first note', `${(heard - pressed).toFixed(0)} ms`);
  figures.set('the page’s thread with the board in view', percent(await threadShare(thread, page)));
  await page.evaluate(() => void (bench.longestTask = 0));
  for (let song = 0; song < 5; song += 1) {
    await click('새 곡 — 무작위');
    await page.waitForTimeout(1_500);
  }
  const longest = await page.evaluate(() => bench.longestTask);
  figures.set('longest task of new songs', longest ? `${longest.toFixed(0)} ms` : 'under 50 ms');

  await click('스크롤');
  await openScroll(page, 'Inbox');
  figures.set('the page’s thread without it', percent(await threadShare(thread, page)));
  figures.set('the sound’s thread', percent(await soundShare(system, page)));
  figures.set('late notes while a large scroll opens', await lateWhileWriting(page));
  await openScroll(page, 'Inbox');
  await click('오른쪽으로 나누기');
  await click('Flow');
  await page.getByRole('tab', { name: 'Inbox', exact: true }).first().click();
  await click('스크롤');
  figures.set('late notes with the board beside it', await lateWhileWriting(page));

  await click('Flow');
  await click('끄기');
  await page.waitForTimeout(20_000);
  const after = await processorShare(system, page);
  figures.set('processor, stopped for 20 s', `${percent(after)} (before Flow ${percent(before)})`);

  await click('켜기');
  const playSongs = async (count: number) => {
    for (let song = 0; song < count; song += 1) {
      await click('새 곡 — 무작위');
      await page.waitForTimeout(350);
    }
    await thread.send('HeapProfiler.collectGarbage');
    return pageBytes(system);
  };
  const some = await playSongs(20);
  const many = await playSongs(180);
  const sizes = [some, many].map((bytes) => `${Math.round(bytes / 2 ** 20)} MB`).join(' to ');
  figures.set('memory after 200 new songs, against 20', `${(many / some).toFixed(2)} × (${sizes})`);
  await page.context().close();
  return figures;
}

/** Runs in the page, before anything else. */
export function countLateNotes(): void {
  globalThis.lateNotes = 0;
  globalThis.firstNote = 0;
  for (const { prototype } of [AudioBufferSourceNode, OscillatorNode]) {
    const start: (...times: readonly number[]) => void = Reflect.get(prototype, 'start');
    Object.defineProperty(prototype, 'start', {
      value(this: AudioScheduledSourceNode, ...times: readonly number[]) {
        const [when = 0] = times;
        const lead = when - this.context.currentTime;
        // What loops from the beginning on is no note.
        if (when > 0 && lead <= 0) lateNotes += 1;
        if (when > 0) firstNote ||= performance.now() + 1000 * Math.max(0, lead);
        start.apply(this, [...times]);
      },
    });
  }
}

async function openScroll(page: Page, name: string): Promise<void> {
  await page.getByRole('treeitem', { name, exact: true }).click();
  await page.locator('[data-current] .cm-line').first().waitFor();
}

async function lateWhileWriting(page: Page): Promise<string> {
  await page.evaluate(() => void (lateNotes = 0));
  await openScroll(page, '10000');
  await page.locator('[data-current] .cm-line').nth(5).click();
  await page.keyboard.type('the quick brown fox jumps over the lazy dog '.repeat(3), { delay: 30 });
  return String(await page.evaluate(() => lateNotes));
}

/** Which part of the time the page's thread works. */
const threadShare = (thread: CDPSession, page: Page): Promise<number> =>
  shareOf(page, async () => {
    const { metrics } = await thread.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  });

/** Which part of a processor the music itself keeps busy. */
const soundShare = (system: CDPSession, page: Page): Promise<number> =>
  shareOf(page, async () => {
    const { processInfo } = await system.send('SystemInfo.getProcessInfo');
    const worked = await Promise.all(processInfo.map(({ id }) => soundSeconds(id)));
    return worked.reduce((sum, seconds) => sum + seconds, 0);
  });

/** Which part of a processor the whole browser keeps busy. */
const processorShare = (system: CDPSession, page: Page): Promise<number> =>
  shareOf(page, async () => {
    const { processInfo } = await system.send('SystemInfo.getProcessInfo');
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  });

async function shareOf(page: Page, worked: () => Promise<number>): Promise<number> {
  const begun = await worked();
  await page.waitForTimeout(listening);
  return ((await worked()) - begun) / (listening / 1000);
}

async function pageBytes(system: CDPSession): Promise<number> {
  const { processInfo } = await system.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer');
  const sizes = await Promise.all(pages.map(({ id }) => residentBytes(id)));
  return Math.max(...sizes);
}

const percent = (share: number): string => `${(100 * share).toFixed(1)} %`;
