import type { Browser, Page } from '@playwright/test';

import { seededRandom } from '~/diagram/layout/seeded-random';

import { openPage, pickFolder, settled } from './watched-page';

const projects = 50;

/** How long the quest book takes to open, and to answer a tick, in a vault with two quests a scroll. */
export async function measureQuests(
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
  const random = seededRandom(count);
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
