import { expect, test } from 'vitest';

import { rankPoems, type PoemScores } from './poem-choice';

const near = (past: number, own: number): PoemScores => ({ past: [past, 0.1], own, others: [0.3] });
const texts = ['나무가 흔들린다', '구름이 흘러간다'];

test.each<[string, readonly string[], Partial<Parameters<typeof rankPoems>[1]>, number]>([
  ['equal ones: the first', texts, {}, 0],
  ['one of worn words', texts, { past: ['나무는 오래 산다'] }, 1],
  ['one that copies six letters', texts, { given: ['저 나무가 흔들린 날'] }, 1],
  ['one that shares five letters', texts, { given: ['저 나무가 흔들'] }, 0],
  ['one that speaks of itself', ['아리는 흔들린다', texts[1] ?? ''], { names: ['', '아리'] }, 1],
  ['one like those before', texts, { scores: [near(0.9, 0.5), near(0.2, 0.5)] }, 1],
  ['one that sounds like others', texts, { scores: [near(0.5, 0.2), near(0.5, 0.6)] }, 1],
  [
    'a copy weighs more than worn words',
    texts,
    { given: ['나무가 흔들린다'], past: ['구름이 흘러간다'] },
    1,
  ],
])('of two poems, %s', (_, candidates, material, best) => {
  const nothing = { past: [], names: [], given: [], scores: [] };
  expect(rankPoems(candidates, { ...nothing, ...material })).toBe(best);
});
