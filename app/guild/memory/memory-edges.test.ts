import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import { memoryEdges, toldEdges } from './memory-edges';
import type { Memory } from './memory-record';

const memory = (id: string, text: string, more: Partial<Memory> = {}): Memory => ({
  id,
  text,
  at: 0,
  owner: 'ari',
  by: '아리',
  ...more,
});
const shown = (edges: ReturnType<typeof memoryEdges>) =>
  edges.map(({ a, b, kind, weight, why }) => [a, b, kind, weight, why].join(' ').trim());

test('memories that name the same are linked, unless it is everywhere', () => {
  const others = (count: number) =>
    Array.from({ length: count }, (_, index) => memory(`x${index}`, '사용자는 걷는다'));
  const named = [
    memory('b', '사용자는 민지와 나비를 돌본다'),
    memory('a', '사용자는 민지에게 나비를 맡겼다'),
    memory('c', '사용자는 아리와 민지를 만났다'),
    memory('d', '사용자는 아리와 걷는다'),
    memory('e', '사용자는 민지와 걷는다', { old: 1 }),
  ];
  expect(shown(memoryEdges([...named, ...others(26)], null))).toEqual([
    'a b name 2 민지 · 나비',
    'b c name 1 민지',
    'a c name 1 민지',
  ]);
  const everywhere = Array.from({ length: 11 }, (_, index) =>
    memory(`${index}`, '사용자는 민지와 논다'),
  );
  expect(memoryEdges(everywhere, null)).toEqual([]);
  expect(shown(toldEdges(named.slice(0, 4), new Set(['a', 'b'])))).toEqual([
    'b c name 1 민지',
    'a c name 1 민지',
  ]);
});

test('what was learned in a talk is linked to its account', () => {
  const memories = [
    memory('talk', '사용자는 쉬었다', { kind: 'episode', at: 20 * minute }),
    memory('near', '사용자는 걷는다', { at: 11 * minute }),
    memory('far', '사용자는 달린다', { at: 10 * minute }),
    memory('other', '사용자는 잔다', { at: 20 * minute, owner: 'codex' }),
  ];
  expect(shown(memoryEdges(memories, null))).toEqual(['near talk sitting 1']);
});

test('memories whose scores stand out from the rest mean nearly the same', () => {
  const ids = ['a', 'b', 'c', 'd', 'e', 'f', 'gone'];
  const scores = ids.map((one) =>
    ids.map((other) => (one + other === 'ab' || one + other === 'ba' ? 0.9 : 0.8)),
  );
  const memories = ids.slice(0, 6).map((id) => memory(id, '사용자는 걷는다'));
  // 0.1 above the others, which all are alike: ten of the least deviation.
  expect(shown(memoryEdges(memories, { ids, scores }))).toEqual(['a b meaning 10']);
  expect(memoryEdges(memories.slice(0, 4), { ids, scores })).toEqual([]);
});
