import { expect, test } from 'vitest';

import { familyForEnter, fontOptions } from './font-options';

const installed = ['Batang', 'Departure Mono', 'Noto Sans KR', 'Noto Serif KR'];

test.each([
  [
    '',
    ['기본 (Pretendard)', 'Departure Mono', 'Batang', 'Noto Sans KR', 'Noto Serif KR'],
    undefined,
  ],
  [' noto ', ['Noto Sans KR', 'Noto Serif KR', '"noto" 쓰기'], 'Noto Sans KR'],
  ['noto serif kr', ['Noto Serif KR'], 'Noto Serif KR'],
  [' 내 글꼴 ', ['"내 글꼴" 쓰기'], '내 글꼴'],
])('"%s" offers the fonts with that name, and Enter takes the best', (typed, offered, taken) => {
  expect(fontOptions(typed, installed, 'Pretendard').map(({ label }) => label)).toEqual(offered);
  expect(familyForEnter(typed, installed)).toBe(taken);
});
