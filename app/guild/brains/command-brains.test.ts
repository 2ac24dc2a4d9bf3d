import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { BridgeEvent } from '~/base/desktop-door';

import { brainTrouble, registerBrain, type AskOptions } from './brains';
import { commandBrains } from './command-brains';

const [claude] = commandBrains;
const ask = (options: Partial<AskOptions> = {}) =>
  claude?.ask({ model: '', reasoning: '', prompt: '안녕', ...options });

/** An engine whose one run the test moves on. */
let run: { status: string; result?: string; error?: string };
let events: readonly { seq: number; kind: string; text: string }[];
let runId: unknown;
let asked: readonly string[];
let isSilent: boolean;
let tell: (event: BridgeEvent) => void;

beforeEach(() => {
  vi.useFakeTimers();
  [run, events, asked, isSilent] = [{ status: 'running' }, [], [], false];
  globalThis.zem = {
    async request(operation, input) {
      asked = [...asked, operation];
      if (isSilent) return new Promise(() => {});
      if (operation === 'chat.analyze') runId = input?.requestId;
      if (operation === 'run.get') return run;
      if (operation !== 'run.events') return null;
      return events.filter(({ seq }) => seq > Number(input?.after));
    },
    onEvent(listener) {
      tell = listener;
      return () => {
        tell = () => {};
      };
    },
  };
});
afterEach(() => {
  vi.useRealTimers();
  globalThis.zem = undefined;
});

const message = (seq: number, text: string) => ({ seq, kind: 'message', text });

test('what the agent says is heard as it grows, and is the answer without another', async () => {
  const heard = vi.fn();
  const answer = ask({ onText: heard });
  events = [message(1, '하나 ')];
  await vi.advanceTimersByTimeAsync(2_500);
  events = [...events, { seq: 2, kind: 'stderr', text: '경고' }, message(3, '둘')];
  tell({ event: 'run.changed', payload: { runId } });
  await vi.advanceTimersByTimeAsync(0);
  run = { status: 'succeeded', result: ' ' };
  await vi.advanceTimersByTimeAsync(1_000);
  await expect(answer).resolves.toBe('하나\n\n둘');
  expect(heard.mock.calls).toEqual([['하나'], ['하나\n\n둘']]);

  const looks = asked.length;
  await vi.advanceTimersByTimeAsync(5_000);
  expect(asked).toHaveLength(looks);
});

test.each([
  [{ status: 'succeeded' }, [], '답이 비어 있어요.'],
  [{ status: 'failed' }, [], '답을 받지 못했어요.'],
  [{ status: 'failed', error: ' 끊김 ' }, [], '끊김'],
  [{ status: 'cancelled' }, [message(1, '반만')], '멈췄어요.'],
  [
    { status: 'failed' },
    [
      { seq: 1, kind: 'stderr', text: '경고' },
      { seq: 2, kind: 'error', text: '{"error":{"message":"한도를 넘었어요"}}' },
    ],
    '한도를 넘었어요',
  ],
])('a run that ends as %j with %j says why', async (end, told, reason) => {
  [run, events] = [end, told];
  const answer = expect(ask()).rejects.toThrow(reason);
  await vi.advanceTimersByTimeAsync(1_000);
  await answer;
});

test('an ask ends when it is stopped, late or cut off, even when the engine is silent', async () => {
  isSilent = true;
  const stopping = new AbortController();
  const stopped = expect(ask({ signal: stopping.signal })).rejects.toThrow('멈췄어요.');
  stopping.abort();
  await stopped;
  const late = expect(ask({ timeout: 120_000 })).rejects.toThrow('답이 너무 늦어요.');
  await vi.advanceTimersByTimeAsync(120_000);
  await late;
  expect(asked.filter((operation) => operation === 'run.cancel')).toHaveLength(2);
  const cutOff = expect(ask()).rejects.toThrow('Vesk 엔진 연결이 끊겼어요.');
  tell({ event: 'engine.disconnected', payload: null });
  await cutOff;
});

test('without the engine the brain says where it works', async () => {
  globalThis.zem = undefined;
  expect(await claude?.models(false)).toMatchObject({
    available: false,
    error: '데스크톱 앱에서만 써요.',
  });
  await expect(ask()).rejects.toThrow('이 두뇌는 데스크톱 앱에서만 써요.');
});

test('an agent that is missing is told of until it is there', async () => {
  if (!claude) return;
  const takeOut = registerBrain(claude);
  let installed: readonly unknown[] = [];
  globalThis.zem = { request: async () => installed, onEvent: () => () => {} };
  await expect(brainTrouble('claude', true)).resolves.toContain('설치되어 있지 않아요.');
  installed = [{ id: 'claude' }];
  await expect(brainTrouble('claude', true)).resolves.toBe('');
  takeOut();
});
