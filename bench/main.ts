import { fileURLToPath } from 'node:url';

import { chromium } from '@playwright/test';

import { createSite } from '../hosts/site/server';
import { findBrowser } from '../tools/find-browser.mjs';
import { firstDownload } from './first-download';
import { measureDiagrams } from './measure-diagrams';
import { measureQuests } from './measure-quests';
import { measureVault } from './measure-vault';

/** `npm run bench`: how fast the built application draws diagrams, and is with large vaults. */
const page = fileURLToPath(new URL('../page', import.meta.url));
const site = createSite(page);
await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
const bound = site.address();
const address = `http://localhost:${typeof bound === 'object' && bound ? bound.port : 0}`;
const browser = await chromium.launch({ executablePath: findBrowser() });

for (const [name, figure] of await firstDownload(page)) print(name, figure);
console.log('\nflowcharts in a scroll');
for (const [name, figure] of await measureDiagrams(browser, address, page)) print(name, figure);
for (const count of [1_000, 10_000]) {
  console.log(`\n${count.toLocaleString('en')} scrolls`);
  for (const [name, figure] of await measureVault(browser, address, count)) print(name, figure);
}
console.log('\n10,000 scrolls with 20,000 quests');
for (const [name, figure] of await measureQuests(browser, address, 10_000)) print(name, figure);
await browser.close();
site.close();

function print(name: string, figure: string): void {
  console.log(`  ${name.padEnd(44)}${figure}`);
}
