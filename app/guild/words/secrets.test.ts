import { expect, test } from 'vitest';

import { isSensitive } from './secrets';

test.each([
  ['내 비밀 번호는 나비야', true],
  ['API key 를 줄게', true],
  ['1234-5678 9012', true],
  ['mina.kim+vesk@example.com', true],
  ['2026년 12월 20일에 만나', false],
])('%s may hold a secret: %s', (text, isSecret) => {
  expect(isSensitive(text)).toBe(isSecret);
});
