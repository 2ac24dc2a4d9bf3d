import { expect, it } from 'vitest';

import { scrollMarkdown } from './markdown';

it.each([
  ['- 가\n\t\t- [ ] 나\n\t\t\t- [/] 다', 2],
  ['- [ ] 가\n\n\t\t- [ ] 나\n글\n\t- [x] 다', 3],
  ['글\n\n    - [ ] 가\n    - [ ] 나', 2],
  ['```\n\t\t- [ ] 가\n```\n\n    글', 0],
])('in %j, %i boxes are drawn', (text, expected) => {
  let count = 0;
  scrollMarkdown.parser.parse(text).iterate({
    enter: ({ name }) => {
      if (name === 'TaskMarker') count++;
    },
  });
  expect(count).toBe(expected);
});
