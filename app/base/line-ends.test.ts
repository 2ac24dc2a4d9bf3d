import { expect, test } from 'vitest';

import { withLineEndsOf, withLineFeeds } from './line-ends';

test.each([
  ['a\nb\n', 'a\nx\nb\n', 'a\nx\nb\n'],
  ['a\r\nb\r\n', 'a\nx\nb\n', 'a\r\nx\r\nb\r\n'],
  ['a\rb', 'a\nb\nc', 'a\rb\rc'],
  // Only what changed takes the usual end.
  ['a\nb\r\nc\r\nd\ne\r\n', 'a\nb\nX\nY\nd\ne\n', 'a\nb\r\nX\r\nY\r\nd\ne\r\n'],
  ['a\r\na\na\r\n', 'a\na\n', 'a\r\na\n'],
  ['a\nb\nc\r\nd\r\ne\r\n', 'a\nB\nc\nD\ne\n', 'a\nB\nc\r\nD\r\ne\r\n'],
  ['a\r\nb\nc', 'a!\nb\nc!\nd', 'a!\r\nb\nc!\r\nd'],
  ['a\r\n', '', ''],
])('%j that became %j is stored as %j', (file, text, stored) => {
  expect(withLineEndsOf(file, text)).toBe(stored);
  expect(withLineFeeds(stored)).toBe(text);
});
