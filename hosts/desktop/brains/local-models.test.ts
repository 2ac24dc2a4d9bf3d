import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import {
  startScriptedModel,
  type ModelReply,
  type ScriptedModel,
} from '../../../journeys/set-up/scripted-model';
import { makeLocalModels } from './local-models';

let model: ScriptedModel;
let page: AbortController;
const tell = vi.fn<(event: string, payload: unknown) => void>();

beforeEach(async () => {
  model = await startScriptedModel({ refusesJson: true });
  page = new AbortController();
});
afterEach(async () => {
  tell.mockReset();
  await model.close();
});

const ask = (operation: string, input: Readonly<Record<string, unknown>> = {}, address?: string) =>
  makeLocalModels({ address: address ?? model.address })[operation]?.(input, {
    signal: page.signal,
    tell,
    tellAll: tell,
  });
const chat = (prompt: string, input = {}) =>
  ask('local.chat', { requestId: 'one', model: 'scripted', prompt, ...input });

test.each([
  ['안녕! 반가워, 🦊 친구야.', '안녕! 반가워, 🦊 친구야.'],
  ['<think>인사로군.\n</think>\n\n안녕!', '안녕!'],
  ['인사로군.</think>안녕!', '안녕!'],
  ['`<think>`와 `</think>` 사이에 써요.', '`<think>`와 `</think>` 사이에 써요.'],
])('of %j the page hears the answer as it grows', async (written, answer) => {
  model.answer('안녕', written);
  expect(await chat('안녕')).toBe(answer);
  const heard = tell.mock.calls.map(([event, payload]) => {
    expect([event, payload]).toEqual([
      'local.delta',
      { requestId: 'one', text: expect.any(String) },
    ]);
    return (payload as { text: string }).text;
  });
  expect(heard.at(-1)).toBe(answer);
  if (answer === written) for (const text of heard) expect(answer.startsWith(text)).toBe(true);
});

test('who ends a thought that nobody saw begin is heard only behind it from then on', async () => {
  model.answer('안녕', '인사로군. 뭐라고 하지.</think>안녕!');
  await chat('안녕');
  tell.mockReset();
  expect(await chat('안녕')).toBe('안녕!');
  const heard = tell.mock.calls.map(([, payload]) => (payload as { text: string }).text);
  for (const text of heard) expect('안녕!').toContain(text);
  // It may also answer at once.
  model.answer('안녕', '응, 안녕!');
  expect(await chat('안녕')).toBe('응, 안녕!');
});

test.each<[ModelReply, string]>([
  [{ text: '반만', end: 'broken' }, '모델 서버의 답이 도중에 끊겼어요. 다시 해 주세요.'],
  [{ text: '반만', end: 'failed' }, '기억이 모자라요.'],
  [{ text: '그런 모델은 없어요.', status: 404 }, '그런 모델은 없어요.'],
])('an answer that ends like %j fails with its reason', async (reply, reason) => {
  model.answer('안녕', reply);
  await expect(chat('안녕')).rejects.toThrow(reason);
});

test('a server that knows no JSON is asked again without', async () => {
  model.answer('분류', '{"kind":"quest"}');
  expect(await chat('분류해', { format: 'json' })).toBe('{"kind":"quest"}');
  expect(model.asks.map(({ json }) => json)).toEqual([true, false]);
});

test('a hanging answer is called off by the user, and when the page goes', async () => {
  model.answer('안녕', { text: '음', end: 'hanging' });
  const isHeard = () => vi.waitFor(() => expect(tell).toHaveBeenCalled());
  const bridge = makeLocalModels(model);
  const caller = { signal: page.signal, tell, tellAll: tell };
  const input = { requestId: 'two', model: 'scripted', prompt: '안녕' };
  for (const callOff of [
    () => bridge['local.cancel']?.({ requestId: 'two' }, caller),
    async () => page.abort(),
  ]) {
    const answer = expect(bridge['local.chat']?.(input, caller)).rejects.toThrow('멈췄어요.');
    await isHeard();
    tell.mockReset();
    await callOff();
    await answer;
  }
  await vi.waitFor(() => {
    expect(model.asks.map(({ isCalledOff }) => isCalledOff)).toEqual([true, true]);
  });
});

test('the models are listed, and a server that is off is known as such', async () => {
  expect(await ask('local.models')).toEqual({ running: true, models: [{ id: 'scripted' }] });
  const off = await ask('local.models', {}, 'http://127.0.0.1:9/v1');
  expect(off).toEqual({ running: false, models: [] });
});
