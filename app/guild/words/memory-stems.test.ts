import { expect, test } from 'vitest';

import { mulberry32 } from '~/base/seeded-draws';

import {
  containment,
  differentFacts,
  inZUnits,
  isSensitive,
  memoryStems,
  overlapWith,
  robustStats,
  sameFact,
  sameQuote,
} from './memory-stems';

test.each([
  ['사용자의 친구 민지는 고양이를 키운다', '친구 민지 고양'],
  ['집에서', ''],
  ['차는', '차'],
  ['Vesk로 우리집 일정을 적는다', 've 일정'],
])('%s is about %s', (text, stems) => {
  expect([...memoryStems(text)].join(' ')).toBe(stems);
});

test('two facts are the same only when neither names something of its own', () => {
  const [apples, pears] = ['사용자는 사과를 좋아한다', '사용자는 배를 좋아한다'];
  expect(differentFacts(apples, pears)).toBe(true);
  expect(sameFact(apples, pears)).toBe(false);
  expect(sameFact(apples, '사용자는 사과를 정말 좋아한다')).toBe(true);
});

test('texts from the same words are one, unless each rests on another of them', () => {
  const quote = '나는 민지랑 고양이 나비를 키워';
  const cat = { text: '사용자는 나비를 키운다', quote };
  expect(sameQuote(cat, { text: '사용자는 고양이 나비를 키운다', quote })).toBe(true);
  expect(sameQuote(cat, { text: '사용자는 민지를 키운다', quote })).toBe(false);
  expect(sameQuote(cat, { text: cat.text, quote: '나비를 키워' })).toBe(false);
});

test.each([
  ['내 비밀 번호는 나비야', true],
  ['API key 를 줄게', true],
  ['1234-5678 9012', true],
  ['mina.kim+vesk@example.com', true],
  ['2026년 12월 20일에 만나', false],
])('%s may hold a secret: %s', (text, isSecret) => {
  expect(isSensitive(text)).toBe(isSecret);
});

test('a text is measured by what the other holds of it', () => {
  expect(containment('', 'abc')).toBe(0);
  expect(containment('a-b c', 'xabcx')).toBe(1);
  expect(overlapWith('사용자는 커피')('커피')).toBeCloseTo(1);
  expect(overlapWith('커피')('')).toBe(0);
});

test('the middle of scores needs five, and a stray one does not move it', () => {
  expect(robustStats([0.1, 0.2, 0.3, 0.4, Number.NaN])).toBeNull();
  expect(robustStats([0.5, 0.5, 0.5, 0.5, 9])).toEqual({ median: 0.5, sd: 0.0133 });
  expect(inZUnits(0.045)).toBeCloseTo(3.3835, 4);
});

test('the middle is found among many, few and equal ones', () => {
  const random = mulberry32(5);
  for (let count = 5; count < 60; count++) {
    const scores = Array.from({ length: count }, () => Math.floor(random() * 20));
    const sorted = scores.toSorted((a, b) => a - b);
    expect(robustStats(scores)?.median).toBe(sorted[Math.floor(count / 2)]);
  }
});
