import { expect, test } from 'vitest';

import {
  containment,
  differentFacts,
  memoryStems,
  overlapWith,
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

test('a text is measured by what the other holds of it', () => {
  expect(containment('', 'abc')).toBe(0);
  expect(containment('a-b c', 'xabcx')).toBe(1);
  expect(overlapWith('사용자는 커피')('커피')).toBeCloseTo(1);
  expect(overlapWith('커피')('')).toBe(0);
});
