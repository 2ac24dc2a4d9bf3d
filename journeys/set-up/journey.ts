import { expect, test as base, type Page } from '@playwright/test';

import { startDesktopShell } from './desktop-shell';
import { browserFolder, replaceFolderPicker, type Folder } from './folders';

export { expect } from '@playwright/test';

/** Where the user has Vesk. Each journey is made in both, unless it says otherwise. */
export interface Place {
  readonly place: 'browser' | 'desktop';
}

interface Journey {
  /** An empty page of the site. Each worker keeps one for all of its journeys: new ones are slow. */
  readonly page: Page;
  /** The application, as the user finds it on the first day. */
  readonly vesk: Vesk;
}

export interface Vesk {
  readonly address: string;
  makeFolder(name: string): Folder;
  /** The address of the window that the desktop shell opens next. */
  nextWindow?(): Promise<string>;
}

/** The address of the site that the journeys run on. */
export const site = () => process.env.VESK_JOURNEY_SITE ?? '';

export const test = base.extend<Journey & Place, { readonly workerPage: Page }>({
  place: ['browser', { option: true }],
  workerPage: [
    async ({ browser }, lend) => {
      const context = await browser.newContext({ baseURL: site(), locale: 'ko-KR' });
      await replaceFolderPicker(context);
      await lend(await context.newPage());
      await context.close();
    },
    { scope: 'worker' },
  ],
  page: async ({ workerPage: page }, lend) => {
    await page.setViewportSize({ width: 1440, height: 900 });
    await page.emulateMedia({ reducedMotion: 'reduce', colorScheme: 'light' });
    await page.goto('/ko');
    await forgetEverything(page);
    await lend(page);
    await page.unrouteAll({ behavior: 'ignoreErrors' });
    // The application saves when its page goes: only then may its folders vanish.
    await page.goto('about:blank');
  },
  vesk: async ({ page, place }, lend) => {
    if (place === 'browser') {
      const address = `${site()}/workspace`;
      await lend({ address, makeFolder: (name) => browserFolder(page, name) });
      return;
    }
    const shell = await startDesktopShell();
    await lend(shell);
    await page.goto('about:blank');
    await shell.close();
  },
});

async function forgetEverything(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Storage.clearDataForOrigin', { origin: site(), storageTypes: 'all' });
  await session.detach();
  const left = await page.evaluate(async () => {
    sessionStorage.clear();
    const folder = await navigator.storage.getDirectory();
    const names = Object.keys(localStorage);
    for await (const name of folder.keys()) names.push(name);
    return names;
  });
  expect(left).toEqual([]);
}
