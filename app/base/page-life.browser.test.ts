import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { minute } from './durations';
import { keepTime } from './page-life';

let told: string[];
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 58, 20) });
  told = [];
  stop = keepTime(() => told.push(new Date().toTimeString().slice(0, 8)), minute);
});
afterEach(() => {
  stop();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const show = (hidden: boolean) => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
  document.dispatchEvent(new Event('visibilitychange'));
};

test('each full minute is told when it begins, until nobody wants to know', () => {
  vi.advanceTimersByTime(2 * minute);
  expect(told).toEqual(['23:59:00', '00:00:00']);
  stop();
  vi.advanceTimersByTime(minute);
  window.dispatchEvent(new Event('focus'));
  expect(told).toHaveLength(2);
});

test('a hidden page rests, and is told once when it is seen again', () => {
  show(true);
  vi.advanceTimersByTime(10 * minute);
  expect([told, vi.getTimerCount()]).toEqual([[], 0]);
  show(false);
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(minute);
  expect(told).toEqual(['00:08:20', '00:09:00']);
});

test('a computer that slept has the right time when the user is back', () => {
  // Timers stand still meanwhile.
  vi.setSystemTime(new Date(2027, 0, 3, 9, 0, 10));
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(minute);
  expect(told).toEqual(['09:00:10', '09:01:00']);
});
