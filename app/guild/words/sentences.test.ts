import { expect, test } from 'vitest';

import { isQuestion, replySentences } from './sentences';

test.each([
  ['1. 사과. 2. 배.', ['1. 사과.', ' 2. 배.']],
  ['음… 그렇구나.', ['음… 그렇구나.']],
  ['아! 진짜?', ['아! 진짜?']],
  ['헉! 진짜?', ['헉! 진짜?'.slice(0, 2), ' 진짜?']],
  ['좋아. 하하!', ['좋아. 하하!']],
  ['아!', ['아!']],
  ['첫 줄.\n\n둘째 줄 v1.2 입니다', ['첫 줄.\n', '\n둘째 줄 v1.2 입니다']],
  ['  ', []],
])('%j has the sentences %j', (text, sentences) => {
  expect(replySentences(text)).toEqual(sentences);
});

test.each([
  ['뭐 먹을래?', true],
  ['어디 가', true],
  ['진짜?!', true],
  ['뭐, 괜찮아.', false],
  ['그건 왜 그런 거야', false],
])('%s asks something: %s', (sentence, asks) => {
  expect(isQuestion(sentence)).toBe(asks);
});
