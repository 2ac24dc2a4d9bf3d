import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { day } from '~/base/durations';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, vaultState } from '~/vault/session';

import {
  addMemory,
  applyMemoryPlan,
  editMemory,
  getMemories,
  markMemoriesUsed,
  memoriesOf,
  type MemoryPlan,
} from './memories';
import { capMemories } from './memory-limits';
import { idleTalkMemories, readMemories, type Memory, type MemoryRecord } from './memory-record';

const path = '.vesk/data/servant-memory.json';
let stop: () => void;
beforeEach(() => {
  stop = startJsonFiles();
});
afterEach(() => {
  stop();
  endSession();
});

async function openVault(memories: Readonly<Record<string, unknown>>) {
  const files = { [path]: JSON.stringify({ memories }) };
  const writes = vi.fn();
  const before = async (operation: string) => {
    if (operation === 'write') writes();
  };
  const vault = makeMemoryVault({ key: crypto.randomUUID(), files, before });
  const session = beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  const ids = Object.keys(memories);
  await vi.waitFor(() => expect(getMemories().map(({ id }) => id)).toEqual(ids));
  return { vault, session, writes };
}

const noPlan: MemoryPlan = { add: [], patch: new Map(), forget: [], seen: [], cues: new Map() };

test('of the file only what is as it should be is read', () => {
  const whole = { text: '사용자는 산을 좋아한다', at: 5 };
  const read = readMemories({
    memories: {
      a: { ...whole, kind: 'dislike', seen: 2.7, felt: [2, 0, -3], on: '2026-1-2', other: 1 },
      b: { ...whole, seen: 1, felt: [1, 2], cues: ['', ' ', 5], by: '' },
      c: { ...whole, cues: ['가', '나', '다', '라', '마'] },
      d: { text: ' ', at: 5 },
      e: { text: '때가 없다' },
    },
  });
  expect(Object.fromEntries(read)).toEqual({
    a: { ...whole, seen: 2, felt: [1, 0, -1] },
    b: whole,
    c: { ...whole, cues: ['가', '나', '다'] },
  });
});

test('a plan adds what is new and hears again what is known', async () => {
  const { vault, session } = await openVault({
    apple: { text: '사용자는 여름마다 사과를 즐겨 먹는다', at: 1, owner: 'ari' },
    other: { text: '사용자는 부산에서 태어났다', at: 2, owner: 'codex' },
    wrong: { text: '사용자는 왼손잡이다', at: 3 },
    moved: { text: '사용자는 수원에 산다', at: 4 },
  });
  const add: readonly MemoryRecord[] = [
    { text: '사용자는 여름마다 사과를 즐겨 먹는다.', at: 100, cues: ['덥다'] },
    { text: '사용자는 여름마다 수박을 즐겨 먹는다', at: 100 },
    { text: '사용자는 부산에서 태어났다', at: 100 },
    { text: '사용자는 긴 하루를 이야기했다', at: 100, kind: 'episode' },
  ];
  const plan = { ...noPlan, add, forget: ['wrong'], patch: new Map([['moved', { old: 100 }]]) };
  expect(await applyMemoryPlan(plan, 'ari', session)).toEqual([add[1]?.text, add[2]?.text]);
  expect(getMemories()).toMatchObject([
    { id: 'apple', seen: 2, last: 100, cues: ['덥다'] },
    { id: 'other' },
    { id: 'moved', old: 100 },
    { at: 101, owner: 'ari' },
    { at: 102, owner: 'ari' },
    { at: 103, kind: 'episode' },
  ]);
  expect(memoriesOf('codex').map(({ id }) => id)).toEqual(['other', 'moved']);
  expect(vault.text(path)).toContain('수박');

  endSession();
  await expect(applyMemoryPlan(plan, 'ari', session)).rejects.toThrow();
});

test('the user writes, changes and forgets memories by hand', async () => {
  const quoted = { text: '사용자는 산에 간다', at: 1, quote: '산에 가', cues: ['등산'], seen: 3 };
  const { writes } = await openVault({ a: quoted, b: { text: '둘', at: 2 } });
  await addMemory('  ', 'ari');
  await editMemory('a', ' 사용자는 산에  간다 ');
  await editMemory('b', '');
  await addMemory('셋', 'ari');
  expect(getMemories()).toEqual([
    { id: 'a', text: quoted.text, at: 1, seen: 3 },
    expect.objectContaining({ text: '셋', owner: 'ari' }),
  ]);
  const before = writes.mock.calls.length;
  await markMemoriesUsed(['a', 'gone'], 7 * 3_600_000);
  await markMemoriesUsed(['a'], 12 * 3_600_000);
  expect(writes).toHaveBeenCalledTimes(before + 1);
});

test('too many episodes and superseded memories are forgotten, the least important first', () => {
  const records = Array.from({ length: 152 }, (_, index): [string, MemoryRecord] => [
    `e${index}`,
    { text: '긴 하루', at: index * day, kind: 'episode', ...(index === 0 && { seen: 99 }) },
  ]);
  const old = Array.from({ length: 101 }, (_, index): [string, MemoryRecord] => [
    `o${index}`,
    { text: '옛일', at: 0, old: 200 - index },
  ]);
  const kept = capMemories(new Map([...records, ...old]), 152 * day);
  const lost = [...records, ...old].map(([id]) => id).filter((id) => !kept.has(id));
  expect(lost).toEqual(['e1', 'e2', 'o100']);
});

test('a servant begins to talk of what is recent and did not just come up', () => {
  const now = new Date(2026, 11, 20, 12).getTime();
  const memory = (id: string, more: Partial<Memory> = {}): Memory => ({
    id,
    text: id,
    at: 1,
    ...more,
  });
  const memories = [
    memory('산'),
    memory('옛일', { old: 2 }),
    memory('반말로 부르는 것을 좋아한다'),
    memory('어제', { kind: 'episode', on: '2026-12-19' }),
    memory('지난주', { kind: 'episode', on: '2026-12-13' }),
    memory('쉬는 것'),
  ];
  const rested = new Map([['쉬는 것', now - 3_600_000]]);
  expect(idleTalkMemories(memories, rested, now).map(({ id }) => id)).toEqual(['산', '어제']);
});
