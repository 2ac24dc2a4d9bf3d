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

test('services whose files never come are tried again at leisure, however many they are', async () => {
  vi.useFakeTimers();
  const lost = new TypeError('Failed to fetch dynamically imported module: /guild.js');
  const fetched = vi.fn().mockRejectedValue(lost);
  const service = { when: always, start: async () => fetched() };
  startServices(Array.from({ length: 5 }, () => ({ ...service })));
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(fetched.mock.calls.length).toBeLessThan(5 * 20);
});
