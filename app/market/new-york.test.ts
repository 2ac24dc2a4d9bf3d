import { expect, test } from 'vitest';

import { formatLeft, isMarketOpen, newYorkDate, nySession, sessionWaitHint } from './new-york';

// March 2026: New York changes to summer time on the 8th.
test.each([
  ['2026-03-06T19:59:30-05:00', true, '장후 19:59 30초'],
  ['2026-03-06T20:00:00-05:00', true, '닫힘 20:00'],
  ['2026-03-07T12:00:00-05:00', false, '닫힘 12:00'],
  ['2026-03-08T19:59:59-04:00', false, '닫힘 19:59'],
  ['2026-03-08T20:00:00-04:00', false, '야간 20:00 8시간 0분'],
  ['2026-03-11T00:10:00-04:00', false, '야간 00:10 3시간 50분'],
  ['2026-03-11T03:00:00-04:00', false, '야간 03:00 1시간 0분'],
  ['2026-03-11T09:00:00-04:00', false, '장전 09:00 30분'],
  ['2026-03-11T12:00:00-04:00', undefined, '정규장 12:00 4시간 0분'],
  ['2026-03-11T12:00:00-04:00', false, '휴장 12:00'],
])('%s, open: %s, is %s', (time, open, shown) => {
  const { name, clock, left } = nySession(Date.parse(time), open);
  expect([name, clock, ...(left === null ? [] : [formatLeft(left)])].join(' ')).toBe(shown);
});

test('what the clock said of the market holds until the next opening', () => {
  const clock = { open: false, nextOpen: 1_000 };
  expect([999_999, 1_000_000].map((now) => isMarketOpen(clock, now))).toEqual([false, undefined]);
  expect(isMarketOpen({ open: true, nextOpen: null }, 0)).toBe(true);
});

test("a day's bar has the date of New York", () => {
  expect(newYorkDate(Date.parse('2026-03-11T00:00:00-04:00') / 1000)).toBe('2026-03-11');
});

const edge = "'장전 · 장후에도' 를 켜세요.";
test.each([
  ['regular', 'market', false, '22:30', ''],
  [
    'after',
    'market',
    false,
    '22:30',
    `지금은 정규장이 아니라 시장가 주문은 정규장이 열리는 22:30까지 기다려요. 지금 체결하려면 지정가로 바꾸고 ${edge}`,
  ],
  [
    'closed',
    'market',
    false,
    '',
    '지금은 정규장이 아니라 시장가 주문은 정규장이 열릴 때까지 기다려요.',
  ],
  [
    'pre',
    'limit',
    false,
    '',
    `지금은 정규장이 아니라 이 주문은 정규장이 열릴 때까지 기다려요. 지금 걸려면 ${edge}`,
  ],
  ['pre', 'limit', true, '', ''],
  [
    'overnight',
    'limit',
    true,
    '22:30',
    '지금은 장전 · 장후도 아니에요 — 이 주문은 장전(뉴욕 04시)이 열리면 걸려요.',
  ],
] as const)('%s, %s, extended %s, next open "%s"', (session, type, extended, nextOpen, hint) => {
  expect(sessionWaitHint(session, type, extended, nextOpen)).toBe(hint);
});
