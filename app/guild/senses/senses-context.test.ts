import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession, openSession } from '~/vault/session';
import { stageTabId } from '~/workspace/tabs/tab-ids';
import { openTab } from '~/workspace/tabs/tabs';
import { seenPageStore } from '~/workspace/web-tab';

import { defaultServants } from '../people/servant-record';
import type { Found } from '../talk/turn-context';
import { activityStore } from './activity';
import { setSense } from './sense-switches';
import { sensesContext } from './senses-context';

const page = {
  url: 'https://a.kr/',
  title: '동물 백과',
  selection: '',
  description: '',
  cut: false,
};

beforeEach(() => {
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  seenPageStore.set({ ...page, text: '고양이는 잠이 많다.' });
});
afterEach(() => {
  endSession();
  seenPageStore.set(null);
  activityStore.set(null);
  setSense('work', true);
  globalThis.veskServant = undefined;
});

function sense(message: string, found: Found = {}, via?: 'phone') {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const now = Date.now();
  const turn = { session: openSession(), servant, message, history: [], now, via };
  return sensesContext(turn)(found);
}

const screen = (doing: string) => `Vesk 에서 ${doing}.`;

test('a servant sees the page that is in front, when it is asked about', async () => {
  expect(await sense('이거 어때?')).toEqual({ known: [], senses: [], blind: true });
  openTab(stageTabId('web'));
  const known = [screen('웹 탭(브라우저)에 페이지를 띄워 놓고 있다')];
  expect(await sense('이거 어때?')).toEqual({
    known,
    senses: [expect.stringMatching(/제목: 동물 백과\.\n[^]*고양이는 잠이 많다\.$/)],
    blind: false,
  });
  expect(await sense('배고파')).toEqual({ known, senses: [], blind: false });
  // It was there itself just now.
  expect(await sense('이거 열어 봐', { senses: ['열린 페이지'] })).toMatchObject({
    senses: ['열린 페이지'],
  });
  expect(await sense('이거 어때?', {}, 'phone')).toEqual({
    known: [expect.stringContaining('폰으로')],
  });
});

test('a servant looks what the user does, unless it may not know', async () => {
  const since = Date.now() - 9 * 60_000;
  const current = { app: 'code.exe', title: '', since, busy: 0 };
  const activity = { observing: true, idle: false, current, events: [] };
  const request = vi.fn(async () => activity);
  globalThis.veskServant = { request, onEvent: () => () => undefined };
  const doing = 'VS Code 로 코딩하는 중 — 9분째. (어떤 앱인지만 안다 — 화면 속 내용은 모른다)';
  expect(await sense('지금 뭐 하게?')).toEqual({ known: [doing], senses: [], blind: false });
  setSense('work', false);
  expect(await sense('지금 뭐 하게?')).toEqual({ known: [], senses: [], blind: true });
  expect(request).toHaveBeenCalledOnce();
});
