import { expect, test } from 'vitest';

import {
  addressesAudience,
  bestStemMatch,
  claimsUserSaid,
  contentStems,
  inventsQuote,
  limitSentences,
  memoryCluster,
  overusedStems,
  trimRepeatedOpener,
} from './line-checks';

test.each([
  ['고양이 사진을 봤어요. 오늘은 라면', '고양 사진 라면'],
  ['정말 궁금한 등대 하나', '등대'],
  ['Vesk 3장', 've 3장'],
])('%s is about %s', (text, stems) => {
  expect([...contentStems(text)].join(' ')).toBe(stems);
});

test('what two of the last five lines spoke of is worn out, unless it belongs to the character', () => {
  const recent = ['고양이를 봤다', '커피 향이 난다', '고양이가 존다', '비가 온다'];
  expect(overusedStems('저 고양이를 좀 봐', recent)).toEqual(['고양']);
  expect(overusedStems('저 고양이를 좀 봐', recent, '고양이 수인')).toEqual([]);
  expect(overusedStems('고양 커피', recent)).toEqual([]);
  const later = [...recent, '산책길', '노을빛'];
  expect(overusedStems('저 고양이를 좀 봐', later)).toEqual([]);
});

test.each([
  ['여러분, 안녕!', true],
  ['방송 켜 둘까', true],
  ['좋아요 눌러 줘', true],
  ['방송국 앞을 지났어', false],
  ['좋아요, 갈게요', false],
])('%s speaks to a crowd: %s', (text, isCrowd) => {
  expect(addressesAudience(text)).toBe(isCrowd);
});

test.each([
  ['아까 등대 보러 간다고 말했지?', false],
  ['아까 낚시 대회 나간다고 말했지?', true],
  ['좋네. 그때 낚시 얘기했잖아', true],
  ['말했듯이 좋아', false],
  ['고래 얘기했잖아', false],
  ['등대가 낚시하고 말한테 갔다', false],
])('%s invents what the user said: %s', (text, isInvented) => {
  expect(claimsUserSaid(text, ['주말에 등대 보러 간다'], '고래 소녀')).toBe(isInvented);
});

test.each([
  ['"등대 가자" 라며?', false],
  ['‘낚시 가자’ 라며?', true],
  ['"응" 이라니', false],
  [`"${'낚시 '.repeat(9)}" 그리고 '등대'`, false],
])('%s invents a quote: %s', (text, isInvented) => {
  expect(inventsQuote(text, ['주말에 등 대 보러 간다'])).toBe(isInvented);
});

test.each([
  ['음, 오늘은 바람이 참 좋네', '오늘은 바람이 참 좋네'],
  ['"음… 그래, 오늘은 바람이 참 좋네', '오늘은 바람이 참 좋네'],
  ['음, 그래, 바람 좋네', '그래, 바람 좋네'],
  ['음, 바람 좋네', '음, 바람 좋네'],
  ['와, 오늘은 바람이 참 좋네', '와, 오늘은 바람이 참 좋네'],
])('%s is said as %s', (text, said) => {
  expect(trimRepeatedOpener(text, ['와, 멀다', '비가 온다', '흠, 음, 졸려', '좋다'])).toBe(said);
});

test.each([
  ['오늘 2.5km나 걸었네. 다리 안 아파? 쉬어!', '오늘 2.5km나 걸었네. 다리 안 아파?'],
  ['…그래?! 좋아~ 가자.', '…그래?! 좋아~'],
  [' 끝이 없는 말 ', '끝이 없는 말'],
  ['하나. 둘', '하나. 둘'],
])('the first two sentences of %j are %j', (text, kept) => {
  expect(limitSentences(text, 2)).toBe(kept);
});

test('a line is matched to the memory that it shares the most with, and that to those like it', () => {
  const texts = [
    '민지는 고양이 나비랑 부산에 산다',
    '민지의 고양이 나비는 5월생',
    '철수의 부산 낚시',
  ];
  const [cat, birthday, fishing] = texts.map((text) => ({ text }));
  if (!cat || !birthday || !fishing) throw new Error();
  const all = [cat, birthday, fishing];
  expect(bestStemMatch('부산 바다 낚시', all)).toBe(fishing);
  expect(bestStemMatch('부산 바다', all)).toBe(cat);
  expect(bestStemMatch('눈 구경', all)).toBeNull();
  expect(memoryCluster(cat, all)).toEqual([cat, birthday]);
});
