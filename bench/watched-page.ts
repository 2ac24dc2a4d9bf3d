import type { Browser, Page } from '@playwright/test';

import '~/base/desktop-door';

import { replaceFolderPicker } from '../journeys/set-up/folders';

declare global {
  /** What the page under measurement notes of itself, in ms since it began to load. */
  var bench: {
    /** The screens took the place of the boot mark. */
    screen: number;
    /** The list of scrolls was painted. */
    list: number;
    /** A text was painted with the cursor in it. */
    cursor: number;
    /** The workers or the shell that read the scrolls for the index had done so. */
    indexed: number;
    longestTask: number;
    /** From key presses to their paint. */
    keys: number[];
  };
}

/** A page that watches itself, at the start of the application, and a folder with these scrolls to pick there. */
export async function openPage(
  browser: Browser,
  address: string,
  scrolls: Iterable<readonly [path: string, text: string]>,
): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await replaceFolderPicker(context);
  await context.addInitScript(watchPage);
  const page = await context.newPage();
  await page.goto(`${address}/ko`);
  await fillFolder(page, [...scrolls]);
  await page.goto(`${address}/workspace`);
  return page;
}

/** Opens the folder as a vault. Returns when, in the page's time. */
export async function pickFolder(page: Page): Promise<number> {
  const pickedAt = await page.evaluate(() => {
    globalThis.pickedFolder = 'bench';
    return performance.now();
  });
  await page.getByRole('button', { name: '폴더 열기' }).click();
  return pickedAt;
}

/** Runs in the page, before anything else. */
export function watchPage(): void {
  globalThis.bench = { screen: 0, list: 0, cursor: 0, indexed: 0, longestTask: 0, keys: [] };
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
  const watchCursor = ({ target }: FocusEvent) => {
    if (!(target instanceof Element && target.matches('.cm-content'))) return;
    document.removeEventListener('focusin', watchCursor);
    afterPaint(() => (bench.cursor = performance.now()));
  };
  document.addEventListener('focusin', watchCursor);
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
  let shell: typeof globalThis.veskVault;
  Object.defineProperty(globalThis, 'veskVault', {
    get: () => shell,
    set(vault: typeof shell) {
      shell = vault && {
        ...vault,
        async request(operation, input) {
          const answer = await vault.request(operation, input);
          if (operation === 'readScrolls') bench.indexed = performance.now();
          return answer;
        },
      };
    },
  });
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

async function fillFolder(
  page: Page,
  scrolls: readonly (readonly [string, string])[],
): Promise<void> {
  for (let start = 0; start < scrolls.length; start += 500) {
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
      scrolls.slice(start, start + 500),
    );
  }
}
