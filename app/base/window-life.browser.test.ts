import { expect, test, vi } from 'vitest';

import { startAlone } from './window-life';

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
