import { afterEach, beforeEach, expect, test } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession } from '~/vault/session';
import { activeDocStore } from '~/workspace/tabs/active-scroll';

import { changedLine, lastEditStore, senseWriting, startWritingSense } from './writing-sense';

test.each([
  ['첫 줄\n둘째\n셋째', '첫 줄\n둘째 줄\n셋째', '둘째 줄'],
  ['하나', '하나\n', '하나'],
  ['# 제목\n', '# 제목\n\n- 사과\n- 배 \n', '배'],
  ['하나\n둘\n셋', '하나\n셋', '셋'],
  ['', '가'.repeat(81), `${'가'.repeat(80)}…`],
])('from %j to %j the line is %j', (before, after, line) => {
  expect(changedLine(before, after)).toBe(line);
});

let stop = () => {};
beforeEach(() => {
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  activeDocStore.set({ path: null, body: '' });
  stop = startWritingSense();
});
afterEach(() => {
  stop();
  endSession();
  activeDocStore.set({ path: null, body: '' });
  lastEditStore.set(null);
});

const sense = (long = true, later = 0) => senseWriting(Date.now() + later, long).text;

test('a servant knows what the user writes, for a while and in this vault', () => {
  activeDocStore.set({ path: '여행.md', body: '바다' });
  activeDocStore.set({ path: '장보기.md', body: '사과\n배' });
  expect(sense()).toBe('');
  activeDocStore.set({ path: '장보기.md', body: '사과 둘\n배' });
  expect(sense()).toBe(
    '사용자가 Vesk 에서 「장보기」를 쓰고 있다 — 방금 고친 줄(사용자가 한 말이 아니라 쓴 글): 사과 둘.',
  );
  expect(sense(false)).toBe('사용자가 Vesk 에서 「장보기」를 쓰고 있다.');
  expect(sense(true, 10 * 60_000 + 1_000)).toBe('');
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  expect(sense()).toBe('');
});

test('a secret that is written stays here', () => {
  const path = 'Archive/Journal/2026/12/2026-12-16.md';
  activeDocStore.set({ path, body: '' });
  activeDocStore.set({ path, body: '은행 비밀번호 4711' });
  expect(senseWriting(Date.now(), true)).toEqual({
    text: '사용자가 Vesk 에서 오늘 일지를 쓰고 있다.',
    topic: '',
  });
});
