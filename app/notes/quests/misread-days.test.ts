import { expect, test } from 'vitest';

import { tellMisreadDays } from './misread-days';

test.each([
  ['장보기', ''],
  ['약 %1-8 9:00 #집', ''],
  ['%매일 물 50 % 더', ''],
  ['%2026-12-31 정산', ''],
  ['정산 %12-31', '날짜는 2026년 12월 31일이에요'],
  ['약 %내일', '날짜로 읽지 못한 말이 있어요: %내일'],
  ['약 %1-8, 물', '날짜로 읽지 못한 말이 있어요: %1-8,'],
  ['약 %2-30', '날짜로 읽지 못한 말이 있어요: %2-30'],
])('of the days in "%s", the user is told "%s"', (text, told) => {
  expect(tellMisreadDays(text, 'Inbox.md', new Date(2027, 0, 1))).toBe(told);
});
