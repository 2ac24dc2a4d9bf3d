import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { dismissNotice, notice, noticeStore } from './notices';

const shown = () => noticeStore.get().map(({ text }) => text);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  for (const { id } of noticeStore.get()) dismissNotice(id);
  vi.useRealTimers();
});

it.each([
  [undefined, 3500],
  ['ok', 3500],
  ['warn', 6000],
  ['error', 8000],
])('shows a notice of the tone %s for %i ms', (tone, time) => {
  notice('저장했어요', tone ? { tone } : {});
  vi.advanceTimersByTime(time - 1);
  expect(shown()).toEqual(['저장했어요']);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual([]);
});

it('starts the clock of a repeated notice again and leaves it in its place', () => {
  notice('하나');
  notice('둘');
  vi.advanceTimersByTime(3000);
  notice('하나', { timeout: 0 });
  expect(shown()).toEqual(['하나', '둘']);
  vi.advanceTimersByTime(60_000);
  expect(shown()).toEqual(['하나']);
});

it('shows the same words twice in different tones, and no more than four notices', () => {
  const dismissFirst = notice('같은 말', { tone: 'ok' });
  notice('같은 말', { tone: 'error' });
  notice('셋');
  notice('넷');
  notice('다섯');
  expect(noticeStore.get().map(({ text, tone }) => `${text} ${tone}`)).toEqual([
    '같은 말 error',
    '셋 info',
    '넷 info',
    '다섯 info',
  ]);
  dismissFirst();
  expect(shown()).toHaveLength(4);
});
