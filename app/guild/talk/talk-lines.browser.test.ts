import { afterEach, expect, test, vi } from 'vitest';

import { startWindowLife } from '~/base/window-life';

import { followOtherTalk } from './other-talk';
import {
  appendLine,
  changeLines,
  linesOf,
  patchLine,
  recentBanter,
  restoreTalk,
  takeOverOlderAsides,
  talk,
  talkKey,
  type TalkLine,
} from './talk-lines';

afterEach(() => {
  talk.set({ pick: null, lines: {} });
  localStorage.clear();
});

const line = (at: number, more: Partial<TalkLine> = {}): TalkLine => ({
  id: `line:${at}`,
  role: 'servant',
  text: `${at}`,
  at,
  status: 'done',
  ...more,
});

test('an answer that was cut off by a reload has failed, and nonsense is left out', () => {
  const running = line(1, { status: 'running', mood: 'happy' });
  const lines = { ari: [running, line(2), { id: 3 }], codex: 'nonsense' };
  expect(restoreTalk({ pick: 42, lines })).toEqual({
    pick: null,
    lines: {
      ari: [
        { ...running, status: 'failed', error: '앱이 다시 켜져서 답을 받지 못했어요.' },
        line(2),
      ],
    },
  });
  expect(restoreTalk('nonsense')).toEqual({ pick: null, lines: {} });
});

test('of lines and asides the newest stay, each by their own count', () => {
  appendLine('codex', line(0));
  for (let at = 0; at < 30; at++) appendLine('ari', line(at, { aside: true }));
  for (let at = 30; at < 91; at++) appendLine('ari', line(at));
  expect(linesOf('ari').map(({ at }) => at)).toEqual([
    ...Array.from({ length: 30 }, (_, at) => at),
    ...Array.from({ length: 60 }, (_, index) => index + 31),
  ]);
  appendLine('ari', line(91, { aside: true, mood: 'shy' }));
  expect(recentBanter('ari').at(0)).toEqual({ text: '1', at: 1 });
  expect(recentBanter('ari').at(-1)).toEqual({ text: '91', at: 91, mood: 'shy' });
  expect(linesOf('codex')).toEqual([line(0)]);
});

test('a change that changes nothing is not heard', () => {
  appendLine('ari', line(1), line(2));
  const before = talk.get();
  patchLine('ari', 'line:9', { text: '없음' });
  changeLines('ari', (lines) => lines);
  expect(talk.get()).toBe(before);
  patchLine('ari', 'line:2', { text: '둘', mood: 'sad' });
  expect(linesOf('ari')).toEqual([line(1), line(2, { text: '둘', mood: 'sad' })]);
  expect(linesOf('__proto__')).toEqual([]);
});

test('asides from before they were part of the talk are taken over once', () => {
  const key = 'vesk-servant-banter-v1';
  appendLine('ari', line(1, { id: 'aside:1', aside: true }), line(3));
  const older = [{ text: '하나', at: 1 }, { text: '둘', at: 2, mood: 'happy' }, { text: 3 }];
  localStorage.setItem(key, JSON.stringify({ ari: older, codex: null }));
  takeOverOlderAsides();
  expect(linesOf('ari').map(({ id, text }) => `${id} ${text}`)).toEqual([
    'aside:1 1',
    'aside:2 둘',
    'line:3 3',
  ]);
  localStorage.setItem(key, '{');
  takeOverOlderAsides();
  expect(localStorage.getItem(key)).toBeNull();
});

test('what is said in another window joins the talk here', () => {
  const stop = followOtherTalk();
  appendLine('ari', line(1), line(3));
  const saved = (...lines: readonly TalkLine[]) => JSON.stringify({ lines: { ari: lines } });
  const change = { key: talkKey, oldValue: saved(line(1)), newValue: saved(line(1), line(2)) };
  window.dispatchEvent(new StorageEvent('storage', change));
  expect(linesOf('ari')).toEqual([line(1), line(2), line(3)]);
  stop();
});

test('what another window answers stays on its way until that window is gone', async () => {
  let close = () => {};
  void navigator.locks.request(
    'vesk:window/other',
    () => new Promise<void>((end) => (close = end)),
  );
  const writing = line(1, { status: 'running', window: 'other' });
  const left = line(2, { status: 'running', window: 'closed' });
  talk.set(restoreTalk({ lines: { ari: [writing, left] } }));
  const stops = [startWindowLife(), followOtherTalk()];
  const states = () => linesOf('ari').map(({ status }) => status);
  await vi.waitFor(() => expect(states()).toEqual(['running', 'failed']));
  close();
  await vi.waitFor(() => expect(states()).toEqual(['failed', 'failed']));
  for (const stop of stops) stop();
});
