import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { fieldsOf, textOf } from '~/base/fields';
import { journalPath } from '~/grammar/places';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { tellExternalChange } from '~/vault/changes';
import { showFileList } from '~/vault/files/file-list';
import { startJsonFiles } from '~/vault/files/json-file';
import { indexedHash, indexEntries } from '~/vault/note-index/note-index';
import { startNoteIndex } from '~/vault/note-index/note-indexing';
import { beginSession, endSession, openSession } from '~/vault/session';

import { GaveWay } from '../brains/background-asks';
import type { DriveName } from '../heart/drives';
import { openWants } from '../heart/want-steps';
import { formWant, getWantState, setDriveRates } from '../heart/wants';
import { setAnswering } from '../talk/answering';
import { runMusing } from './musing-acts';
import { musingUrge } from './musing-choice';
import { notebookFile, searchLogs } from './notebook';
import { listPoems, poemsFile } from './poems';

const noon = new Date(2026, 11, 16, 12).getTime();
const now = noon + 3 * 3_600_000;
const context = { name: '아리', personality: '다정하다.', clock: '밤 9시 5분' };
const page = {
  url: 'https://www.noodles.example/history',
  title: '라면의 역사',
  text: '라면은 1963년에 한국에서 처음 나왔다. '.repeat(20),
};

/** What the model says to prompts with these words. */
let replies: Readonly<Record<string, string | (() => string)>>;
let prompts: string[];
let searched: string[];
/** What was done to the page that the user looks at. */
let disturbed: string[];
let vault: MemoryVault;
let stops: readonly (() => void)[];

beforeEach(() => {
  vi.setSystemTime(noon);
  [replies, prompts, searched, disturbed] = [{}, [], [], []];
  globalThis.veskServant = {
    async request(operation, { prompt } = {}) {
      if (operation !== 'local.chat') return undefined;
      const asked = textOf(prompt);
      prompts.push(asked);
      const reply = Object.entries(replies).find(([words]) => asked.includes(words))?.[1] ?? '';
      return typeof reply === 'string' ? reply : reply();
    },
    onEvent: () => () => undefined,
  };
  globalThis.veskDesktop = {
    ready: async () => undefined,
    close: async () => undefined,
    async web(operation, input) {
      const { url, search, play } = fieldsOf(input);
      if (play !== true) disturbed.push(operation);
      if (search === true) searched.push(textOf(url));
      return operation === 'elements' ? [] : page;
    },
  };
  stops = [startJsonFiles(), startNoteIndex()];
});
afterEach(() => {
  vi.useRealTimers();
  for (const stop of stops) stop();
  endSession();
  globalThis.veskServant = undefined;
  globalThis.veskDesktop = undefined;
});

async function open(files: Readonly<Record<string, string>>): Promise<void> {
  vault = makeMemoryVault({ key: crypto.randomUUID(), files });
  showFileList(beginSession(vault), await vault.list());
  await vi.waitFor(() => expect(indexEntries().size).toBe(Object.keys(files).length));
}

/** Has a servant long for nothing but this. */
async function wish(servantId: string, drive: DriveName): Promise<void> {
  const rates = { bond: 0.2, curious: 0.2, useful: 0.2, fun: 0.2, [drive]: 3 };
  setDriveRates(servantId, rates);
  replies = { ...replies, 속마음이다: '{"want":"마음껏 해 보고 싶다","alone":true}' };
  const material = { ...context, memories: [], conversation: [] };
  expect(await formWant(servantId, 'qwen', material, now)).toMatchObject({ drive });
  prompts = [];
}

const muse = (servantId: string) => runMusing(openSession(), servantId, 'qwen', context, now);

test('a poem that gave way to the user leaves nothing behind, and is written later', async () => {
  await open({});
  await wish('poet', 'fun');
  let drafts = 0;
  const draft = () => {
    drafts++;
    if (drafts === 3) setAnswering('codex', 'wait');
    return drafts % 2
      ? '{}'
      : `{"title":"밤비","lines":["비가 온다","불을 끈다","${drafts}"," 잔다"]}`;
  };
  replies = { '시를 한 편 쓴다': draft };
  const urge = musingUrge('poet', now);
  await expect(muse('poet')).rejects.toBeInstanceOf(GaveWay);
  setAnswering('codex', null);
  expect([musingUrge('poet', now), vault.paths(), drafts]).toEqual([urge, [], 3]);

  const entry = await muse('poet');
  const text = '비가 온다\n불을 끈다\n잔다';
  expect(entry).toMatchObject({ act: 'poem', title: '밤비', text, want: '마음껏 해 보고 싶다' });
  expect(drafts).toBe(8);
  expect(listPoems(poemsFile.store.get())).toMatchObject([{ id: entry?.id, name: '아리', text }]);
  expect([musingUrge('poet', now), openWants(getWantState('poet'))]).toEqual([null, []]);
});

test('a question in a note is answered below it, unless it holds a secret', async () => {
  await open({
    '가.md': '- ? 라면은 언제 나왔어\n다음 줄',
    '나.md': '? 내 은행 비밀번호 1234 어떻게 바꿔\n? @codex 이건 네가 찾아 줘',
  });
  await wish('reader', 'curious');
  replies = {
    '{"done":true}': '{"done":true}',
    '노트에 물음을 남겼다("라면은 언제 나왔어")': '{"answer":"라면은 1963년에 나왔다.","share":""}',
  };
  const entry = await muse('reader');
  expect(entry).toMatchObject({ act: 'answer', path: '가.md', query: '라면은 언제 나왔어' });
  expect(vault.text('가.md')).toBe(
    '- ? 라면은 언제 나왔어\n  - = 라면은 1963년에 나왔다. (noodles.example) @아리\n다음 줄',
  );
  expect([searched, disturbed]).toEqual([['라면은 언제 나왔어'], []]);
  expect(searchLogs(notebookFile.store.get())).toMatchObject([{ entry: entry?.id, url: page.url }]);
});

test('a journal is read once, and again when the user went on with it', async () => {
  const path = journalPath(new Date(now));
  await open({ [path]: '짧은 말' });
  await wish('friend', 'curious');
  expect([await muse('friend'), prompts]).toEqual([null, []]);

  // With nothing new in the journal, the servant looks around elsewhere; that comes to nothing here.
  expect([await muse('friend'), prompts.length]).toEqual([null, 1]);
  expect(musingUrge('friend', now)).toBeNull();

  const later = now + 3_600_000;
  const before = indexedHash(path);
  vault.outside(path, '오늘은 둘레길을 아주 오래 걸었다. 바람이 차고 하늘이 참 맑아서 좋았다.');
  tellExternalChange([path]);
  replies = { '일지를 혼자 읽었다': '{"note":"둘레길이라니 부럽다."}' };
  await vi.waitFor(() => expect(indexedHash(path)).not.toBe(before));
  const entry = await runMusing(openSession(), 'friend', 'qwen', context, later);
  expect(entry).toMatchObject({ act: 'read', path, text: '둘레길이라니 부럽다.' });
});
