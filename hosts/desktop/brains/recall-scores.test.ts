import { afterEach, expect, test, vi } from 'vitest';

import { startScriptedModel, type ScriptedModel } from '../../../journeys/set-up/scripted-model';
import { makeRecallScores } from './recall-scores';

let model: ScriptedModel | undefined;
afterEach(() => model?.close());

const makeCaller = () => ({
  signal: new AbortController().signal,
  tell: vi.fn<() => void>(),
  tellAll: vi.fn<() => void>(),
});
const caller = makeCaller();

const facts = ['사용자는 고양이 나비를 키운다', '사용자는 커피를 싫어한다', '사용자는 서울에 산다'];
const add = facts.map((text, at) => ({ id: String(at), text }));

async function recall(options: Parameters<typeof startScriptedModel>[0]) {
  model = await startScriptedModel(options);
  const requests = makeRecallScores(model);
  const ask = (operation: string, input: Readonly<Record<string, unknown>>, by = caller) =>
    requests[operation]?.(input, by);
  const best = async (query: string, by = caller) => {
    const scores = Object.entries((await ask('recall.rank', { query }, by)) ?? {});
    return scores.toSorted(([, one], [, other]) => other - one)[0]?.[0];
  };
  return { ask, best };
}

test('without a model texts are compared by their letters, and nothing is said of pairs', async () => {
  const { ask, best } = await recall({});
  await ask('recall.sync', { add });
  await ask('recall.sync', { ids: ['0', '1', '2'] });
  expect(await best('고양이 이름이 뭐였지?')).toBe('0');
  expect(await best('커피 마실까')).toBe('1');
  expect(await ask('recall.rank', { query: '사용자는 누구지' })).toEqual({
    0: 0.75,
    1: 0.75,
    2: 0.75,
  });
  expect(await ask('recall.pairs', { ids: ['0', '1'] })).toBeNull();
});

test('a model that measures texts is asked for each text once', async () => {
  const { ask, best } = await recall({
    models: ['scripted', 'scripted-embed'],
    meanings: [
      ['고양이', '야옹'],
      ['커피', '카페'],
    ],
  });
  await ask('recall.sync', { add });
  expect(await best('야옹')).toBe('0');
  expect(await best('카페 갈까')).toBe('1');
  expect(await ask('recall.pairs', { ids: ['0', '2', 'unknown'] })).toEqual({
    ids: ['0', '2'],
    scores: [
      [1, 0.4472],
      [0.4472, 1],
    ],
  });
  const measured = model?.asks.filter(({ path }) => path === '/v1/embeddings');
  expect(measured).toHaveLength(3);

  // The page is loaded anew, and later the model is gone: then nobody knows, which is not a no.
  const again = makeCaller();
  await ask('recall.sync', { add }, again);
  expect(model?.asks.filter(({ path }) => path === '/v1/embeddings')).toHaveLength(3);
  await model?.close();
  expect(await best('고양이 이름', again)).toBe('0');
  await ask('recall.sync', { add: [{ id: '3', text: '새 글' }] }, again);
  await expect(ask('recall.pairs', { ids: ['0', '3'] }, again)).rejects.toThrow();
});

test('each page has its own texts, and sends them again to a shell that doesn’t know them', async () => {
  const { ask, best } = await recall({});
  const neighbour = makeCaller();
  await ask('recall.sync', { add });
  await ask('recall.sync', { add: [{ id: '9', text: '고양이' }] }, neighbour);
  await ask('recall.sync', { ids: ['9'] }, neighbour);
  expect(await best('고양이')).toBe('0');
  await ask('recall.sync', { ids: ['1', '2'] });
  expect(await best('고양이')).not.toBe('0');
  await expect(ask('recall.sync', { ids: ['0', '1'] })).rejects.toThrow('다시');
});
