import { expect, test, vi } from 'vitest';

import { isWindowGoneWithin, startAlone } from './window-life';

test('what goes on in one window only is taken over by the next', async () => {
  const going: string[] = [];
  const start = (window: string) =>
    startAlone('test', () => {
      going.push(window);
      return () => void going.splice(going.indexOf(window), 1);
    });
  const stopFirst = start('first');
  await vi.waitFor(() => expect(going).toEqual(['first']));
  const stopSecond = start('second');
  const stopThird = start('third');
  stopSecond();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(going).toEqual(['first']);
  stopFirst();
  await vi.waitFor(() => expect(going).toEqual(['third']));
  stopThird();
  expect(going).toEqual([]);
});

test('a window that is about to end is waited for, but not for ever', async () => {
  const end = new AbortController();
  const life = navigator.locks.request(
    'vesk:window/hanging',
    () => new Promise((resolve) => end.signal.addEventListener('abort', resolve)),
  );
  expect(await isWindowGoneWithin('hanging', 50)).toBe(false);
  setTimeout(() => end.abort(), 50);
  expect(await isWindowGoneWithin('hanging', 10_000)).toBe(true);
  await life;
});
