import { afterEach, expect, test, vi } from 'vitest';

import { minute } from '~/base/durations';
import type { Fields } from '~/base/fields';
import type { WorkSession } from '~/base/work-door';

import {
  answerWork,
  inboxOrder,
  sendToWork,
  setWorkLink,
  startWorkLink,
  workAsks,
  workLinkOn,
  workName,
  workNote,
  workStatus,
} from './work-link';

const now = 1_000 * minute;
const plain: WorkSession = {
  session: '',
  title: '',
  prompt: '',
  cwd: '',
  from: 'terminal',
  state: 'open',
  unseen: false,
  updatedAt: now,
  listening: true,
  queued: 0,
};
const said = (ago: number, state = 'done') => ({ text: '', at: now - ago, state });

afterEach(() => {
  globalThis.veskWork = undefined;
  workAsks.set([]);
  workLinkOn.set(false);
});

test('a session has a name', () => {
  const names: readonly [Partial<WorkSession>, string][] = [
    [{ title: '제목', prompt: '말' }, '제목'],
    [{ prompt: '말', cwd: '/a/b' }, '말'],
    [{ cwd: 'C:\\일\\등대\\' }, '등대'],
    [{}, '새 세션'],
  ];
  for (const [session, name] of names) expect(workName({ ...plain, ...session })).toBe(name);
});

test('a session says what it is at', () => {
  const notes: readonly [Partial<WorkSession>, string][] = [
    [{ state: 'running' }, '도는 중 · 방금째'],
    [{ state: 'running', updatedAt: now - 4 * minute }, '도는 중 · 4분째'],
    [{ state: 'ended', last: said(0) }, '끝남'],
    [{}, '열림'],
    [{ last: said(0.49 * minute), unseen: true }, '새 답 · 방금'],
    [{ last: said(119 * minute) }, '답함 · 1시간 전'],
    [{ last: said(5 * minute, 'refusal'), unseen: true }, '멈춤 · 5분 전'],
  ];
  for (const [session, note] of notes) expect(workNote({ ...plain, ...session }, now)).toBe(note);
});

test('new answers come first, what has ended last', () => {
  const sessions = [
    { ...plain, session: 'ended', state: 'ended', unseen: true },
    { ...plain, session: 'idle' },
    { ...plain, session: 'running', state: 'running', updatedAt: now - minute },
    { ...plain, session: 'newer', state: 'running' },
    { ...plain, session: 'new answer', unseen: true },
  ];
  const order = inboxOrder(sessions).map(({ session }) => session);
  expect(order).toEqual(['new answer', 'newer', 'running', 'idle', 'ended']);
});

test('without the desktop shell nothing can be sent', async () => {
  expect(await answerWork('a', { answer: 'allow' })).toBe(false);
  const error = '데스크톱 앱에서만 보낼 수 있어요.';
  expect(await sendToWork('a', '말')).toEqual({ ok: false, error });
});

test('only new asks are announced, and a link that fails stays as it was', async () => {
  let tell: (news: Fields) => void = () => undefined;
  const request = vi.fn(async (_operation: string): Promise<unknown> => ({ list: [], asks: [] }));
  globalThis.veskWork = {
    request,
    onEvent: (listener) => {
      tell = listener;
      return () => undefined;
    },
  };
  const announce = vi.fn();
  startWorkLink(announce);
  startWorkLink(announce);
  await vi.waitFor(() => expect(request.mock.calls).toEqual([['list'], ['status']]));
  const [one, two] = [{ id: '1' }, { id: '2' }];
  tell({ event: 'work', list: [], asks: [one] });
  tell({ event: 'work', list: [], asks: [one, two] });
  tell({ event: 'work', list: [], asks: [two] });
  tell({ event: 'work', list: [] });
  expect(announce.mock.calls).toEqual([[[one]], [[two]]]);
  expect(workAsks.get()).toEqual([]);

  request.mockRejectedValueOnce(new Error('설정을 읽을 수 없어요.'));
  await setWorkLink(true);
  expect([workLinkOn.get(), workStatus.get().error]).toEqual([false, '설정을 읽을 수 없어요.']);
  request.mockResolvedValueOnce({ on: true, url: 'tls://here' });
  await setWorkLink(true);
  expect([workLinkOn.get(), workStatus.get().error]).toEqual([true, '']);
});
