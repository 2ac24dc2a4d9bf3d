import { expect, it } from 'vitest';

import { day, hour, minute, second } from '~/base/durations';

import { relativeTime } from './relative-time';

it.each([
  [-5 * minute, '방금'],
  [59 * second, '방금'],
  [61 * second, '1분 전'],
  [119 * minute, '1시간 전'],
  [6 * day + 23 * hour, '6일 전'],
  [7 * day, '1주 전'],
  [29 * day, '4주 전'],
  [30 * day, '1개월 전'],
  [364 * day, '12개월 전'],
  [365 * day, '1년 전'],
])('%i ms ago is %s', (passed, words) => expect(relativeTime(0, passed)).toBe(words));
