import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { hour } from '~/base/durations';
import { toDayKey } from '~/grammar/days';
import { makeMemoryVault, type MemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, vaultState, type VaultSession } from '~/vault/session';

import { getMemories } from '../memory/memories';
import { defaultServants } from '../people/servant-record';
import { bondOf } from './bond';
import { newBond } from './bond-steps';
import { heartContext } from './heart-context';
import { formWant, getWantState, noteDriveEvent } from './wants';

const now = Date.now();
const today = toDayKey(now);
const files = {
  '.vesk/data/servant-bond.json': JSON.stringify({
    bonds: {
      ari: { ...newBond, warmth: 0.5, affection: 0.8, stage: 2, day: today, seen: now - 9 * hour },
    },
  }),
  '.vesk/data/servant-memory.json': JSON.stringify({
    memories: { trip: { text: '사용자는 바다에 간다', at: 1, kind: 'plan', on: today } },
  }),
};

let vault: MemoryVault;
let session: VaultSession;
let stop: () => void;
beforeEach(async () => {
  stop = startJsonFiles();
  vault = makeMemoryVault({ key: crypto.randomUUID(), files });
  session = beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  await vi.waitFor(() =>
    expect([getMemories().length, bondOf('ari').seen]).toEqual([1, now - 9 * hour]),
  );
});
afterEach(() => {
  stop();
  endSession();
  globalThis.veskServant = undefined;
});

async function listen(message: string, recalled: readonly string[] = []) {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const turn = { session, servant: { ...servant, id: 'ari' }, message, history: [], now };
  return heartContext(turn)({ recalled });
}

test('who comes back is met with what was to come, and their words are felt', async () => {
  const found = await listen('고마워, 나 왔어', ['사용자는 산다']);
  expect(found).toMatchObject({
    isBack: true,
    recalled: ['사용자는 산다', expect.stringMatching(/^사용자는 바다에 간다 \(그날: .*오늘\)$/)],
  });
  expect(found.feeling).toMatch(/^\[지금 기분 — /);
  expect(bondOf('ari')).toMatchObject({ talk: 1, kind: 1 });
  expect(vault.text('.vesk/data/servant-bond.json')).toContain('"kind": 1');
  expect(getWantState('ari').drives.levels.useful).toBeGreaterThan(0.6);
  expect(await listen('응')).toEqual({ feeling: found.feeling });
});

test('a vault that was left feels nothing any more', async () => {
  const before = vault.text('.vesk/data/servant-bond.json');
  endSession();
  await listen('닥쳐');
  expect(vault.text('.vesk/data/servant-bond.json')).toBe(before);
});

test('a wish is formed by a model of this computer, and an attempt that gave way does not count', async () => {
  const context = {
    name: '아리',
    personality: '밝다',
    memories: [],
    conversation: [],
    clock: '12시',
  };
  const request = vi.fn(async () => '{"want":"노래를 부르고 싶다","alone":true}');
  globalThis.veskServant = { request, onEvent: () => () => {} };
  noteDriveEvent('mina', 'talk');
  const later = now + 9 * hour;
  const stopped = AbortSignal.abort();
  await expect(formWant('mina', 'qwen', context, later, stopped)).rejects.toThrow('멈췄어요.');
  expect(getWantState('mina')).toMatchObject({ lastForm: 0, wants: [] });
  await formWant('mina', 'qwen', context, later);
  expect(getWantState('mina')).toMatchObject({
    lastForm: later,
    wants: [{ drive: 'bond', alone: true }],
  });
  expect(await formWant('mina', 'qwen', context, later)).toBeNull();
});
