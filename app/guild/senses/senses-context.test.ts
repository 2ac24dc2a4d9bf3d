import { afterEach, beforeEach, expect, test } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/memory-vault';
import { beginSession, endSession, openSession } from '~/vault/session';
import { stageTabId } from '~/workspace/tabs/tab-ids';
import { openTab } from '~/workspace/tabs/tabs';
import { seenPageStore } from '~/workspace/web-tab';

import { defaultServants } from '../people/servant-record';
import type { Found } from '../talk/turn-context';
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
});

function sense(message: string, found: Found = {}, via?: 'phone') {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const turn = { session: openSession(), servant, message, history: [], now: 0, via };
  return sensesContext(turn)(found);
}

test('a servant sees the page that is in front, when it is asked about', () => {
  expect(sense('이거 어때?')).toEqual({ senses: [], blind: true });
  openTab(stageTabId('web'));
  expect(sense('이거 어때?')).toEqual({
    senses: [expect.stringMatching(/제목: 동물 백과\.\n[^]*고양이는 잠이 많다\.$/)],
    blind: false,
  });
  expect(sense('배고파')).toEqual({ senses: [], blind: false });
  // It was there itself just now.
  expect(sense('이거 열어 봐', { senses: ['열린 페이지'] })).toMatchObject({
    senses: ['열린 페이지'],
  });
  expect(sense('이거 어때?', {}, 'phone')).toEqual({ known: [expect.stringContaining('폰으로')] });
});
