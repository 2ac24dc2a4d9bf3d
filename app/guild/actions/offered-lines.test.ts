import { expect, test } from 'vitest';

import { offeredLine } from './offered-lines';

const lines = ['보고서 #일', '보고서 초안 !높음', '회의 %2028-1-3 9:00', '회의 %1-4'];

test.each([
  ['첫 번째 거', '어느 거?', '보고서', ''],
  ['첫번째', '보고서 초안이야, 보고서야?', '보고서 초안', ''],
  ['3번', '보고서 초안, 보고서, 회의 중에?', '회의', '2028년 1월 3일 09:00'],
  ['마지막 거', '어느 회의?', '회의', '1월 4일'],
  ['네 번째', '어느 거?', '회의', '1월 4일'],
])('"%s", asked "%s"', (words, question, title, when) => {
  expect(offeredLine(words, question, lines)).toEqual({ title, when });
});

test.each(['다섯 번째 거', '0번', '한 번', '첫 번째 회의'])('"%s" is none of four', (words) => {
  expect(offeredLine(words, '어느 거?', lines)).toBeUndefined();
});
