import { expect, test } from 'vitest';

import { acceptBanterLine } from './banter';

test.each([
  ['비 오네.', true],
  ['패스트푸드 먹고 싶다', true],
  [' ', false],
  ['패스', false],
  ['패스!', false],
  ['[ 패스 ]。', false],
  ['음… [패스] 할래', false],
  ['산책 갈래', true],
  ['오늘도, 열심히네!', false],
])('%j is worth saying: %s', (text, isAccepted) => {
  expect(acceptBanterLine(text, ['산책 갈까', '오늘도 열심히네'])).toBe(isAccepted);
});
