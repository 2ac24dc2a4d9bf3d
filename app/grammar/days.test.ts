import { expect, it } from 'vitest';

import {
  addDays,
  clockToMinutes,
  daysBetween,
  minutesToClock,
  minutesToEndClock,
  parseDayKey,
  toDayKey,
  weekStartOf,
} from './days';

it('counts calendar days over months, years and leap days', () => {
  const afternoon = new Date(2025, 0, 31, 15, 30);
  expect(addDays(afternoon, 1)).toEqual(new Date(2025, 1, 1));
  expect(addDays(afternoon, -31)).toEqual(new Date(2024, 11, 31));
  expect(toDayKey(afternoon.getTime())).toBe('2025-01-31');
  expect(parseDayKey('2024-02-29')).toEqual(new Date(2024, 1, 29));
  expect(daysBetween('2024-02-28', '2024-03-01')).toBe(2);
  expect(daysBetween('2025-01-01', '2024-12-31')).toBe(-1);
});

it('begins weeks on Sunday', () => {
  expect(toDayKey(weekStartOf(new Date(2025, 10, 1, 9)))).toBe('2025-10-26');
  expect(toDayKey(weekStartOf(new Date(2025, 9, 26, 9)))).toBe('2025-10-26');
});

it('turns clock times into minutes and back', () => {
  expect(clockToMinutes('09:05')).toBe(545);
  expect(clockToMinutes(null)).toBeNull();
  expect(minutesToClock(545)).toBe('09:05');
  expect([1_439, 1_440, 1_500].map(minutesToEndClock)).toEqual(['23:59', '23:59', '23:59']);
});
