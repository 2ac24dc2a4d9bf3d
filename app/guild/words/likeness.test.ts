import { expect, test } from 'vitest';

import { bigramSimilarity, nearDuplicate } from './likeness';

test.each([
  ['오늘 뭐 해?', '오늘 뭐 해!', 1],
  ['응', '응 ', 1],
  ['응', '음', 0],
  ['가나다', '가나라', 1 / 3],
])('%s and %s are alike by %d', (a, b, likeness) => {
  expect(bigramSimilarity(a, b)).toBeCloseTo(likeness);
});

test.each([
  ['고양이와 새 장난감으로 놀고 싶다', '고양이랑 새 장난감으로 놀고 싶다', true],
  ['바다에서 커피 마시며 기차 구경', '기차 타고 커피를 들고 바다로 간다', true],
  ['커피 마시기', '바다 구경', false],
])('%s repeats %s: %s', (a, b, repeats) => {
  expect(nearDuplicate(a, b)).toBe(repeats);
});
