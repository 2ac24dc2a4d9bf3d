import { expect, test, vi } from 'vitest';

import { storeHolds } from './patience';
import { createStore } from './store';

test('a store is waited for until it says so, or until patience ends', async () => {
  const store = createStore(1);
  await storeHolds(store, (value) => value === 1);
  const waiting = storeHolds(store, (value) => value === 3).then(() => 'held');
  store.set(2);
  const notYet = new Promise((resolve) => setImmediate(resolve, 'not yet'));
  expect(await Promise.race([waiting, notYet])).toBe('not yet');
  store.set(3);
  expect(await waiting).toBe('held');

  const test = vi.fn(() => false);
  await storeHolds(store, test, 5);
  test.mockClear();
  store.set(4);
  expect(test).not.toHaveBeenCalled();
});
