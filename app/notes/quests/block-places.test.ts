import { expect, test } from 'vitest';

import { placeToReturn } from './block-places';
import { insertLinesAt } from './line-edits';

test.each([
  ['to its old line', 1, '글\n끝\n', '글\n*\n끝\n'],
  ['at the end of a scroll that is shorter now', 9, '글', '글\n*\n'],
  [
    'below parts of the quest above it',
    1,
    '- 위\n  - 안\n\n  글\n- 끝',
    '- 위\n  - 안\n\n  글\n*\n- 끝',
  ],
  ['below code', 2, '글\n```\n코드\n```\n끝\n', '글\n```\n코드\n```\n*\n끝\n'],
  ['below code at the end', 1, '```\n코드\n```', '```\n코드\n```\n*\n'],
  [
    'below code in a part',
    2,
    '- 위\n  ```\n코드\n  ```\n  끝',
    '- 위\n  ```\n코드\n  ```\n  끝\n*\n',
  ],
  ['above code without an end', 2, '글\n```\n코드\n', '글\n*\n```\n코드\n'],
  ['below front matter', 0, '---\n상태: 진행\n---\n```\n```', '---\n상태: 진행\n---\n*\n```\n```'],
])('a quest goes back %s', (_case, line, text, expected) => {
  const block = ['*'];
  expect(insertLinesAt(text, placeToReturn(text, { block, line }), block)).toBe(expected);
});

test('a part goes back among the parts', () => {
  const text = '- 위\n  - 안\n    - 안의 안\n';
  expect(placeToReturn(text, { block: ['  - 둘'], line: 1 })).toBe(1);
  expect(placeToReturn(text, { block: ['  - 둘'], line: 2 })).toBe(3);
});
