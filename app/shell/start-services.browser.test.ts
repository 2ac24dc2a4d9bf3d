import { afterEach, expect, test, vi } from 'vitest';

import { always, startServices } from './start-services';

afterEach(() => {
  vi.useRealTimers();
});

test('a service whose file was lost on the way is started when the line is back', async () => {
  vi.useFakeTimers();
  const lost = new TypeError('Failed to fetch dynamically imported module: /account.js');
  const fetched = vi.fn().mockRejectedValueOnce(lost).mockRejectedValueOnce(lost);
  startServices([{ when: always, start: async () => fetched() }]);
  await vi.advanceTimersByTimeAsync(3_000);
  expect(fetched).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(fetched).toHaveBeenCalledTimes(3);
});
