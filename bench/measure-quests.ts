import type { Browser, Page } from '@playwright/test';

import { mulberry32 } from '~/base/seeded-draws';

import { seededVault } from './seeded-vault';
import { openPage, pickFolder, settled } from './watched-page';

const projects = 50;

/** The stages that show quests, each as the button that opens it; the day's list stands beside all. */
const stages = { 'the day': null, 'the quest book': '퀘스트', 'the calendar': '캘린더' } as const;

/** How long the page is held up while a vault is indexed for the first time under the eyes of the user. */
async function measureFirstIndexing(
  browser: Browser,
  address: string,
  count: number,
): Promise<Map<string, string>> {
  const page = await openPage(browser, address, spreadOut(seededVault(count)));
  const figures = new Map<string, string>();
  for (const [name, stage] of Object.entries(stages)) {
    await page.goto(`${address}/ko`);
    await page.evaluate(forgetVaults);
    await page.goto(`${address}/workspace`);
    await page.evaluate(watchTasks);
    await pickFolder(page);
    await page.getByRole('treeitem').first().waitFor();
    if (stage !== null) await page.getByRole('button', { name: stage, exact: true }).click();
    if (stage === '퀘스트') await page.getByRole('button', { name: '전체', exact: true }).click();
    const isIndexed = () => bench.indexed > 0 && performance.now() - bench.indexed > 3_000;
    await page.waitForFunction(isIndexed, undefined, { timeout: 0 });
    const tasks = await page.evaluate(() => longTasks);
    const longest = Math.round(Math.max(0, ...tasks));
    figures.set(
      `first indexing, tasks over 50 ms: ${name}`,
      `${tasks.length}, longest ${longest} ms`,
    );
  }
  await page.context().close();
  return figures;
}

/** The scrolls with their days over twenty years, as a vault of that size has grown. */
function* spreadOut(scrolls: ReadonlyMap<string, string>): Generator<[string, string]> {
  let count = 0;
  const withYear = () => `%${2010 + (count++ % 20)}-`;
  for (const [path, text] of scrolls) yield [path, text.replace(/%(?=\d)/g, withYear)];
}

/** Runs in the page: what was picked before is new again. */
async function forgetVaults(): Promise<void> {
  localStorage.clear();
  for (const { name = '' } of await indexedDB.databases()) {
    await new Promise((resolve) => {
      indexedDB.deleteDatabase(name).addEventListener('success', resolve);
    });
  }
}

declare global {
  /** How long the page was held up each time, in ms. */
  var longTasks: number[];
}

/** Runs in the page. */
function watchTasks(): void {
  globalThis.longTasks = [];
  new PerformanceObserver((tasks) => {
    for (const { duration } of tasks.getEntries()) longTasks.push(duration);
  }).observe({ type: 'longtask' });
}

/** How much the screens with quests hold up the page while a vault is read, and how fast they answer then. */
export async function measureQuests(
  browser: Browser,
  address: string,
  count: number,
): Promise<Map<string, string>> {
  return new Map([
    ...(await measureFirstIndexing(browser, address, count)),
    ...(await measureAnswers(browser, address, count)),
  ]);
}

/** How long the quest book takes to open, and to answer a tick, in a vault with two quests a scroll. */
async function measureAnswers(
  browser: Browser,
  address: string,
  count: number,
): Promise<Map<string, string>> {
  const page = await openPage(browser, address, questScrolls(count));
  await pickFolder(page);
  await settled(page);

  const quests = '[role="tabpanel"][aria-label="퀘스트"] [role="checkbox"]';
  const figures = new Map<string, string>();
  const note = async (name: string, press: string, shows: string) =>
    figures.set(name, `${Math.round(await timeUntil(page, press, shows))} ms`);
  await note('the quest book opens', '.vk-rail [aria-label="퀘스트"]', quests);
  await page.getByRole('button', { name: '전체', exact: true }).click();
  const open = `${quests}[aria-checked="false"]`;
  const ticked = `${quests}[aria-checked="true"]`;
  await note('a tick shows', open, ticked);
  await page.waitForTimeout(3_000); // what was ticked has left the list
  await note('a tick was read back from its scroll', open, `${ticked}:not([aria-disabled])`);
  await page.context().close();
  return figures;
}

/** Presses the first of these elements; the time until one more of the others is painted. */
const timeUntil = (page: Page, press: string, shows: string): Promise<number> =>
  page.evaluate(
    async ([pressed, shown]) => {
      const count = () => document.querySelectorAll(shown).length;
      const before = count();
      const start = performance.now();
      document.querySelector<HTMLElement>(pressed)?.click();
      while (count() <= before) await new Promise((resolve) => requestAnimationFrame(resolve));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      return performance.now() - start;
    },
    [press, shows] as const,
  );

/** Scrolls with a quest and a part of it each, in projects and beside them. */
function* questScrolls(count: number): Generator<[string, string]> {
  const random = mulberry32(count);
  const upTo = (limit: number) => Math.floor(random() * limit);
  const quest = (title: string) => {
    const date = upTo(2) === 0 ? ` %${1 + upTo(12)}-${1 + upTo(28)}` : '';
    return `- [${' x/  '[upTo(5)]}] ${title}${date}${upTo(4) === 0 ? ' !높음' : ''}`;
  };
  for (let index = 0; index < projects; index++) {
    yield [`Project/일 ${index}/일 ${index}.md`, '# 일\n'];
  }
  for (let index = 0; index < count; index++) {
    const folder = index % 5 === 0 ? 'Area' : `Project/일 ${upTo(projects)}`;
    yield [`${folder}/글 ${index}.md`, `# 글\n\n${quest('할 일')}\n  ${quest('그 안의 일')}\n`];
  }
}
