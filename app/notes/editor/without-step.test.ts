import { expect, test } from 'vitest';

import { withoutStep } from './without-step';

const list = '위\n가 나\n아래\n끝';
const without = '위\n아래\n끝';

test.each([
  [
    'a cut line on which others wrote',
    list,
    without,
    '위\n가 나 다\n아래\n끝',
    '위\n가 나 다\n아래\n끝',
  ],
  [
    'one that others joined with the next',
    list,
    without,
    '위\n가 나 아래\n끝',
    '위\n가 나 아래\n끝',
  ],
  [
    'one that others cut in two',
    list,
    without,
    '위\n가\n나 다\n아래\n끝',
    '위\n가\n나 다\n아래\n끝',
  ],
  [
    'one of two cut quests that others ticked',
    '- [ ] 가 나\n- [ ] 다\n끝',
    '끝',
    '- [x] 가 나\n끝',
    '- [x] 가 나\n- [ ] 다\n끝',
  ],
  [
    'a cut line beside one like it, which others wrote',
    '- 운동 하기\n끝',
    '끝',
    '- 청소 하기\n끝',
    '- 청소 하기\n- 운동 하기\n끝',
  ],
  [
    'a cut line that had another like it, on which others write',
    '- 가 나\n- 가 나 다\n끝',
    '- 가 나 다\n끝',
    '- 가 나 다 라\n끝',
    '- 가 나\n- 가 나 다 라\n끝',
  ],
  ['a moved line', list, '위\n아래\n가 나\n끝', '위\n아래\n가 나 다\n끝', '위\n가 나 다\n아래\n끝'],
  [
    'a line that was put in, on which others wrote',
    without,
    list,
    '위\n가 나 다\n아래\n끝',
    '위\n가 나 다\n아래\n끝',
  ],
  ['a word beside one of others', '가 나', '가 나 다', '가 나 다 라', '가 나 라'],
  ['marks of a line that others moved', '가 나\n다', '**가** 나\n다', '다\n**가** 나', '다\n가 나'],
])('takes %s back', (_case, before, after, now, expected) => {
  expect(withoutStep({ before, after, isTyped: false, shared: before }, now)).toBe(expected);
});

test.each([
  ['wrote on it', '위\n가 나 다\n끝', '위\n다\n끝'],
  ['made it bold', '위\n**가 나**\n끝', '위\n끝'],
  ['moved it', '위\n끝\n가 나', '위\n끝'],
])('takes a typed line back of others who %s', (_case, now, expected) => {
  const step = { before: '위\n끝', after: '위\n가 나\n끝', isTyped: true, shared: '위\n끝' };
  expect(withoutStep(step, now)).toBe(expected);
});

test.each([
  ['moved', '가\n나 다\n끝', '가 라\n나 다\n끝', '나 다\n가 라\n끝', '나 다\n가\n끝'],
  [
    'counted anew',
    '1. 가\n2. 나',
    '1. 가\n2. 나 라',
    '1. 가\n2. 다\n3. 나 라',
    '1. 가\n2. 다\n3. 나',
  ],
])('takes a typed word out of a line that others %s', (_case, before, after, now, expected) => {
  expect(withoutStep({ before, after, isTyped: true, shared: before }, now)).toBe(expected);
});

test('takes a cut line back once on which both wrote before', () => {
  const step = {
    before: '위\n가 나 다\n끝',
    after: '위\n끝',
    isTyped: false,
    shared: '위\n가 나\n끝',
  };
  expect(withoutStep(step, '위\n가 나 라\n끝')).toBe('위\n가 나 다 라\n끝');
});

test('leaves a word to the editor in which both wrote', () => {
  expect(
    withoutStep({ before: '가', after: '가1', isTyped: true, shared: '가' }, '가12'),
  ).toBeNull();
});
