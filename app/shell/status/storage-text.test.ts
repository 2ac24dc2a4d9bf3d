import { expect, test } from 'vitest';

import { storageText } from './storage-text';

test.each([
  [{}, undefined],
  [{ usage: 52_000 }, '0.1MB'],
  [{ usage: 1.5 * 1024 ** 3, quota: 10 * 1024 ** 3 }, '1.5GB / 10.0GB'],
])('%o', (estimate, text) => {
  expect(storageText(estimate)).toBe(text);
});
