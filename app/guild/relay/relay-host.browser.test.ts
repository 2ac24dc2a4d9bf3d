import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { fieldsOf, recordsOf } from '~/base/fields';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { beginSession, endSession, vaultState } from '~/vault/session';

import { noModels, registerBrain } from '../brains/brains';
import { setAnswering } from '../talk/answering';
import { changeLines, linesOf, talk } from '../talk/talk-lines';
import { startRelayHost } from './relay-host';

const servant = 'servant_first';

/** A socket whose other end is the test. */
class TestSocket extends EventTarget {
  static readonly OPEN = 1;
  static readonly all: TestSocket[] = [];
  readyState = 0;
  readonly sent: unknown[] = [];
  constructor(readonly address: string) {
    super();
    TestSocket.all.push(this);
  }
  open(): void {
    this.readyState = 1;
    this.dispatchEvent(new Event('open'));
  }
  hear(message: unknown): void {
    const data = typeof message === 'string' ? message : JSON.stringify(message);
    this.dispatchEvent(new MessageEvent('message', { data }));
  }
  send(text: string): void {
    this.sent.push(text === 'ping' ? text : JSON.parse(text));
  }
  close(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.dispatchEvent(new Event('close'));
  }
}
const newest = () => {
  const socket = TestSocket.all.at(-1);
  if (!socket) throw new Error('Nobody has connected.');
  return socket;
};

let removeBrain: () => void;
beforeEach(() => {
  vi.stubGlobal('WebSocket', TestSocket);
  removeBrain = registerBrain({
    id: 'claude',
    name: 'Claude',
    note: '',
    traits: { metered: true, followsMarks: true, local: false },
    ready: () => true,
    models: async () => noModels(''),
    ask: async ({ prompt }) => (prompt.includes('고장') ? '' : '[기분:happy] 응, 듣고 있어.'),
  });
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
});
afterEach(() => {
  removeBrain();
  endSession();
  vi.unstubAllGlobals();
  vi.useRealTimers();
  talk.set({ pick: null, lines: {} });
});

test('the desktop comes back to its site whatever happens to the connection', () => {
  vi.useFakeTimers();
  const follow = startRelayHost();
  expect(startRelayHost()).toBe(follow);
  follow(false);
  expect(TestSocket.all).toEqual([]);
  follow(true);
  const address = `${location.origin.replace('http', 'ws')}/api/servant/host`;
  expect(TestSocket.all).toMatchObject([{ address }]);
  // Each time it waits twice as long, but never more than five minutes.
  for (const delay of [2, 4, 8, 16, 32, 64, 128, 256, 300, 300]) {
    const { length } = TestSocket.all;
    newest().close();
    vi.advanceTimersByTime(delay * 1000 - 1);
    expect(TestSocket.all).toHaveLength(length);
    vi.advanceTimersByTime(1);
    expect(TestSocket.all).toHaveLength(length + 1);
  }
  newest().close();
  window.dispatchEvent(new Event('online'));
  expect(TestSocket.all).toHaveLength(12);
  window.dispatchEvent(new Event('online'));
  expect(TestSocket.all).toHaveLength(12);

  const silent = newest();
  silent.open();
  vi.advanceTimersByTime(30_000);
  silent.hear('pong');
  vi.advanceTimersByTime(39_999);
  expect([silent.sent, silent.readyState]).toEqual([['ping', 'ping'], 1]);
  vi.advanceTimersByTime(1);
  expect(silent.readyState).toBe(3);
  follow(false);
  vi.advanceTimersByTime(3_600_000);
  expect(TestSocket.all).toHaveLength(12);
});

test('the desktop answers what phones ask', async () => {
  startRelayHost()(true);
  const socket = newest();
  socket.open();
  const ask = async (request: Readonly<Record<string, unknown>>) => {
    const before = socket.sent.length;
    socket.hear({ id: 'a', servant, ...request });
    expect(socket.sent.slice(before, before + 1)).toEqual([{ type: 'ack', id: 'a' }]);
    await vi.waitFor(() => expect(socket.sent.length).toBe(before + 2));
    return socket.sent.at(-1);
  };
  socket.hear('{');
  socket.hear({ id: 'a', type: 'lines' });
  expect(socket.sent).toEqual([]);
  const fails = (error: string) => ({ type: 'fail', id: 'a', error });
  expect(await ask({ type: 'sing' })).toEqual(fails('모르는 부탁이에요.'));
  expect(await ask({ type: 'ask', text: '안녕', servant: 'x' })).toEqual(
    fails('그 서번트가 PC 에 없어요.'),
  );
  expect(await ask({ type: 'ask', text: ' ' })).toEqual(fails('답을 받지 못했어요.'));
  expect(await ask({ type: 'ask', text: '고장' })).toEqual(fails('답이 비어 있어요.'));

  changeLines(servant, () => []);
  const answered = ask({ type: 'ask', text: '가'.repeat(4_001) });
  expect(await answered).toMatchObject({
    type: 'answer',
    text: '응, 듣고 있어.',
    lines: [
      { role: 'user', text: '가'.repeat(4_000), via: 'phone' },
      { role: 'servant', text: '응, 듣고 있어.', via: 'phone', mood: 'happy' },
    ],
  });
  setAnswering(servant, 'wait');
  expect(await ask({ type: 'ask', text: '안녕' })).toEqual(
    fails('지금 다른 말에 답하는 중이에요. 조금 뒤에 다시 보내 주세요.'),
  );
  setAnswering(servant, null);

  // What is still being written stays here.
  changeLines(servant, ([first, last]) =>
    first && last ? [first, { ...last, status: 'running' }] : [],
  );
  expect(await ask({ type: 'lines' })).toMatchObject({ lines: [{ id: linesOf(servant)[0]?.id }] });

  // Of a long talk, the phone shows the end.
  const talked = Array.from({ length: 61 }, (_, at) => ({ id: `${at}`, text: `${at}`, at }));
  changeLines(servant, () => talked.map((line) => ({ ...line, role: 'user' })));
  const { lines } = fieldsOf(await ask({ type: 'lines' }));
  expect(recordsOf(lines).map(({ text }) => text)).toEqual(talked.slice(1).map(({ text }) => text));
});
