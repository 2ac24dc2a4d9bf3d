import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { startJsonFiles } from '~/vault/files/json-file';
import { endSession } from '~/vault/session';

import { getMemories } from './memories';
import type { Memory } from './memory-record';
import { syncRecall } from './recall-sync';
import { mergesAmong, startDailyTidy } from './tidy';
import { openVaultOf } from './test-vault-of-memories';

const memory = (id: string, text: string, more: Partial<Memory> = {}): Memory => ({
  id,
  text,
  at: 1,
  ...more,
});

test('what tells the same is merged into what was heard more often, and people only by their words', () => {
  const apples = '사용자는 사과를 좋아한다';
  const memories = [
    memory('a', apples),
    memory('b', apples, { seen: 3 }),
    memory('c', '사용자는 사과를 정말 좋아한다'),
    memory('pears', '사용자는 배를 좋아한다'),
    memory('shared', apples, { owner: 'ari' }),
    memory('plan', apples, { kind: 'plan' }),
    memory('dawn', '사용자는 새벽에 깬다'),
    memory('early', '사용자는 일찍 일어난다'),
    memory('mina', '사용자의 동생 미나', { kind: 'person' }),
    memory('yuna', '사용자의 동기 유나', { kind: 'person' }),
  ];
  const told = [
    ['a', 'b'],
    ['c', 'b'],
  ] as const;
  expect(mergesAmong(memories, null)).toEqual(new Map(told));
  const near = ['dawn early', 'mina yuna', 'shared early'];
  const ids = memories.map(({ id }) => id);
  const scores = ids.map((one) =>
    ids.map((other) => (near.includes([one, other].join(' ')) ? 0.9 : 0.8)),
  );
  expect(mergesAmong(memories, { ids, scores })).toEqual(new Map([...told, ['dawn', 'early']]));
});

let stop: () => void;
const saved = new Map<string, string>();
beforeEach(() => {
  stop = startJsonFiles();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => saved.get(key) ?? null,
    setItem: (key: string, value: string) => saved.set(key, value),
  });
});
afterEach(() => {
  stop();
  endSession();
  vi.unstubAllGlobals();
  saved.clear();
  globalThis.veskServant = undefined;
});

test('the memories are tidied once a day; without an answer the day is not done', async () => {
  const apples = { text: '사용자는 사과를 좋아한다', at: 1 };
  await openVaultOf({ a: { ...apples, seen: 3 }, b: { ...apples, last: 5 } });
  const asked = vi.fn(async () => null);
  asked.mockRejectedValueOnce(new Error());
  const request = async (operation: string) => (operation === 'recall.pairs' ? asked() : null);
  globalThis.veskServant = { request, onEvent: () => () => {} };
  const stopTidying = startDailyTidy();
  await syncRecall();
  await vi.waitFor(() => expect(getMemories()[1]?.old).toBeDefined());
  expect(getMemories()).toMatchObject([{ id: 'a', seen: 4, last: 5 }, { into: 'a' }]);
  expect(saved.size).toBe(0);

  // Until the first time has ended, no second one begins.
  await vi.waitFor(async () => {
    await syncRecall();
    expect([...saved.values()]).toEqual([new Date().toDateString()]);
  });
  await syncRecall();
  expect(asked).toHaveBeenCalledTimes(2);
  stopTidying();
});
