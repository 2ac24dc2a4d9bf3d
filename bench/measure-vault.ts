import type { Browser, Page } from '@playwright/test';

import { replaceFolderPicker } from '../journeys/set-up/folders';
import { scrollOfLines, seededVault } from './seeded-vault';

declare global {
  /** What the page under measurement notes of itself, in ms since it began to load. */
  var bench: {
    /** The screens took the place of the boot mark. */
    screen: number;
    /** The list of scrolls was painted. */
    list: number;
    /** The workers that read the scrolls for the index had done so. */
    indexed: number;
    longestTask: number;
    /** From key presses to their paint. */
    keys: number[];
  };
}

/** Opens a vault with so many scrolls for the first time and again, then writes in it. */
export async function measureVault(
  browser: Browser,
  address: string,
  count: number,
): Promise<Map<string, string>> {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await replaceFolderPicker(context);
  await context.addInitScript(watchPage);
  const page = await context.newPage();
  await page.goto(`${address}/ko`);
  await fillFolder(page, seededVault(count));
  await fillFolder(
    page,
    [100, 10_000].map((lines) => [`${lines}.md`, scrollOfLines(lines)]),
  );

  const figures = new Map<string, string>();
  const note = (name: string, time: number) => figures.set(name, `${Math.round(time)} ms`);
  await page.goto(`${address}/workspace`);
  note('first screen', await page.evaluate(() => bench.screen));

  const pickedAt = await page.evaluate(() => {
    globalThis.pickedFolder = 'bench';
    return performance.now();
  });
  await page.getByRole('button', { name: '폴더 열기' }).click();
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
  await context.close();
  return figures;
}

/** Runs in the page, before anything else. */
export function watchPage(): void {
  globalThis.bench = { screen: 0, list: 0, indexed: 0, longestTask: 0, keys: [] };
  const afterPaint = (tell: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = tell;
      port2.postMessage(null);
    });
  window.addEventListener('vesk:boot-ready', () =>
    afterPaint(() => (bench.screen = performance.now())),
  );
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[role="treeitem"]')) return;
    observer.disconnect();
    afterPaint(() => (bench.list = performance.now()));
  }).observe(document, { childList: true, subtree: true });
  new PerformanceObserver((tasks) => {
    for (const { duration } of tasks.getEntries()) {
      bench.longestTask = Math.max(bench.longestTask, duration);
    }
  }).observe({ type: 'longtask', buffered: true });
  window.addEventListener(
    'keydown',
    ({ timeStamp }) => afterPaint(() => bench.keys.push(performance.now() - timeStamp)),
    { capture: true },
  );
  const terminate: () => void = Reflect.get(Worker.prototype, 'terminate');
  Worker.prototype.terminate = function (this: Worker) {
    terminate.call(this);
    bench.indexed = performance.now();
  };
}

/** Waits until no file was read for some seconds, however long that takes: it is what is measured. */
export async function settled(page: Page): Promise<typeof bench> {
  await page.getByRole('treeitem').first().waitFor();
  await page.waitForFunction(
    () => bench.indexed > 0 && performance.now() - bench.indexed > 3_000,
    undefined,
    { timeout: 0 },
  );
  return page.evaluate(() => bench);
}

export async function fillFolder(
  page: Page,
  scrolls: Iterable<readonly [string, string]>,
): Promise<void> {
  const all = [...scrolls];
  for (let start = 0; start < all.length; start += 500) {
    await page.evaluate(
      async (part) => {
        const storage = await navigator.storage.getDirectory();
        const vault = await storage.getDirectoryHandle('bench', { create: true });
        const write = async ([path, text]: readonly [string, string]) => {
          const names = path.split('/');
          const name = names.pop() ?? '';
          let folder = vault;
          for (const each of names)
            folder = await folder.getDirectoryHandle(each, { create: true });
          const file = await folder.getFileHandle(name, { create: true });
          const writer = await file.createWritable();
          await writer.write(text);
          await writer.close();
        };
        await Promise.all(part.map(write));
      },
      all.slice(start, start + 500),
    );
  }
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
