import { expect, it } from 'vitest';

import { scrollMarkdown } from './markdown';

it.each([
  ['- 가\n\t\t- [ ] 나\n\t\t\t- [/] 다', 'TaskMarker', 2],
  ['- [ ] 가\n\n\t\t- [ ] 나\n글\n\t- [x] 다', 'TaskMarker', 3],
  ['글\n\n    - [ ] 가\n    - [ ] 나', 'TaskMarker', 2],
  ['```\n\t\t- [ ] 가\n```\n\n    글', 'TaskMarker', 0],
  ['글\n\n    **가**\n    #나', 'StrongEmphasis', 1],
  ['    글\n    - [ ] 가', 'TaskMarker', 1],
  ['    ```\n    **가**\n    ```\n**나**', 'StrongEmphasis', 1],
])('%j holds as many %s: %i', (text, wanted, expected) => {
  let count = 0;
  scrollMarkdown.parser.parse(text).iterate({
    enter: ({ name }) => {
      if (name === wanted) count++;
    },
  });
  expect(count).toBe(expected);
});
