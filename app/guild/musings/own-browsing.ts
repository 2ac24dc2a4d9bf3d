import { fieldsOf, textOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { searchQueryOf } from '~/workspace/seen-page';
import { hasWebBridge, webCall, webErrorText } from '~/workspace/web-tab';

import { readPageElements, readPageState, runWebAgent } from '../actions/web-agent';
import { firstResultLink } from '../actions/web-elements';
import { GaveWay } from '../brains/background-asks';
import { letterCount } from '../words/blanks';

/** A page as a servant read it. */
export interface ReadPage {
  readonly url: string;
  readonly title: string;
  readonly text: string;
}

/** What came of a search. */
export interface SearchRun {
  readonly page: ReadPage | null;
  readonly steps: readonly string[];
  /** Where it ended, as far as that could be read. */
  readonly url?: string;
  readonly title?: string;
  /** Why no page was read. */
  readonly why?: string;
}

interface LiveSearch {
  /** The servant's. */
  readonly name: string;
  readonly query: string;
  readonly steps: readonly string[];
}

/** The search that a servant makes right now. */
export const liveSearch = createStore<LiveSearch | null>(null);

/** Where servants browse by themselves, so that the user's own page stays where it is. */
const ownTab = { play: true };
const leastLetters = 200;

let isBrowsing = false;

/** All servants share one page: whoever comes second gets null at once. */
async function browseAlone<Result>(browse: () => Promise<Result>): Promise<Result | null> {
  if (isBrowsing) return null;
  isBrowsing = true;
  try {
    return await browse();
  } finally {
    isBrowsing = false;
  }
}

const goTo = async (url: string, search = false): Promise<string> =>
  textOf(fieldsOf(await webCall('go', { url, search, ...ownTab })).url);

async function readPage(): Promise<ReadPage | null> {
  const { url, title, text } = fieldsOf(await webCall('read', ownTab));
  const page = { url: textOf(url), title: textOf(title), text: textOf(text) };
  return page.url === '' ? null : page;
}

/** Where the tab is, for the record. */
async function lastPage(): Promise<Pick<SearchRun, 'url' | 'title'>> {
  const state = await readPageState(ownTab).catch(() => null);
  return { url: state?.url || undefined, title: state?.title || undefined };
}

/**
 * Searches the web for something, and reads one page of what was found. Null while a servant browses already. What
 * the web tab fails with becomes the reason; only `GaveWay` goes on to the caller.
 */
export const searchAndRead = (
  ask: (prompt: string) => Promise<string>,
  query: string,
  name: string,
): Promise<SearchRun | null> =>
  browseAlone(async () => {
    const steps: string[] = [];
    const addStep = (step?: string) => {
      if (step !== undefined) steps.push(step);
      liveSearch.set({ name, query, steps: [...steps] });
    };
    addStep();
    try {
      const found = await findPage(ask, query, name, addStep);
      return { steps, ...(await lastPage()), ...found };
    } catch (error) {
      if (error instanceof GaveWay) throw error;
      return { page: null, steps, ...(await lastPage()), why: webErrorText(error) };
    } finally {
      liveSearch.set(null);
    }
  });

async function findPage(
  ask: (prompt: string) => Promise<string>,
  query: string,
  name: string,
  addStep: (step: string) => void,
): Promise<Pick<SearchRun, 'page' | 'why'>> {
  if ((await goTo(query, true)).includes('/sorry/')) {
    return { page: null, why: '구글이 자동 접근을 막는 화면을 띄웠다' };
  }
  const goal = `"${query}" 를 알아본다 — 검색 결과에서 읽을 만한 페이지 하나를 골라 들어가 읽는다. 읽을 만한 글이 있는 페이지에 닿았으면 done.`;
  const { stopped } = await runToItsEnd(ask, (askOn) =>
    runWebAgent(askOn, goal, ownTab, {
      max: 8,
      did: [`"${query}" 를 검색했다.`],
      who: name,
      onStep: addStep,
    }),
  );
  if (searchQueryOf((await readPageState(ownTab)).url) !== '') {
    const result = firstResultLink(await readPageElements(ownTab));
    if (result !== null) {
      await goTo(result);
      addStep('검색 결과의 첫 페이지로 들어갔다.');
    }
  }
  const page = await readPage();
  if (page && letterCount(page.text) >= leastLetters) return { page };
  return { page: null, why: stopped || '읽을 만한 글이 있는 페이지에 닿지 못했다' };
}

/** The agent takes a failed ask for an empty reply. Once the user has spoken, nothing more is asked. */
async function runToItsEnd<Result>(
  ask: (prompt: string) => Promise<string>,
  run: (askOn: typeof ask) => Promise<Result>,
): Promise<Result> {
  let gaveWay: GaveWay | null = null;
  const result = await run(async (prompt) => {
    if (gaveWay) throw gaveWay;
    try {
      return await ask(prompt);
    } catch (error) {
      if (error instanceof GaveWay) gaveWay = error;
      throw error;
    }
  });
  if (gaveWay) throw gaveWay;
  return result;
}

/** Reads a page where nobody sees it. Null while a servant browses already, and where there is no web tab. */
export const readPageQuietly = async (url: string): Promise<ReadPage | null> =>
  hasWebBridge()
    ? browseAlone(async () => {
        await goTo(url);
        return readPage();
      })
    : null;
