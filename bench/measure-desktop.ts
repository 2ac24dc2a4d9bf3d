import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { Browser } from '@playwright/test';

import { runPool } from '~/base/pool';

import { startDesktopShell } from '../journeys/set-up/desktop-shell';
import { seededVault } from './seeded-vault';
import { pickFolder, settled, watchPage } from './watched-page';

/** How long the desktop shell's window takes to index a vault on the disk for the first time. */
export async function measureDesktop(
  browser: Browser,
  count: number,
): Promise<Map<string, string>> {
  const shell = await startDesktopShell();
  const folder = shell.makeFolder('bench');
  const scrolls = seededVault(count);
  await runPool([...scrolls], 32, ([path, text]) => folder.write(path, text));
  await folder.choose();

  // What has to be done in any case, while nothing else goes on.
  const start = performance.now();
  await runPool([...scrolls.keys()], 32, async (path) => {
    const bytes = await readFile(join(shell.home, folder.name, path));
    createHash('sha256').update(bytes).digest('hex');
  });
  const bare = performance.now() - start;

  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addInitScript(watchPage);
  const page = await context.newPage();
  await page.goto(shell.address);
  const pickedAt = await pickFolder(page);
  const { indexed, longestTask } = await settled(page);
  await context.close();
  await shell.close();
  return new Map([
    ['Node reads and hashes them', `${Math.round(bare)} ms`],
    ['first opening, until all is indexed', `${Math.round(indexed - pickedAt)} ms`],
    ['that is', `${((indexed - pickedAt) / bare).toFixed(1)} times as long`],
    ['longest task meanwhile (0: none over 50 ms)', `${Math.round(longestTask)} ms`],
  ]);
}
