import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { fenceEdges } from './fence-edges';

// Between "‹" and "›" stands what a key would delete, beside the cursor, which is shown as "|".
it.each([
  ['글\n```mermaid\ninfo\n```‹\n›|끝', true],
  ['글|‹\n›```\nx\n```', true],
  ['```\nx\n```|‹\n- ›가', true],
  ['> ```\n> x‹\n›|> ```', true],
  ['```\nx\n```‹\n›|\n끝', false],
  ['```\nx\n```‹\n끝›|', false],
  ['```\nx‹\n›|y\n```', false],
  ['글‹\n›|끝', false],
  ['|‹\n›```\nx\n```', false],
  // Selected, it goes.
  ['글‹\n`›``\nx\n```', false],
])('in %j it stays: %s', (text, stays) => {
  const place = (sign: string) => text.slice(0, text.indexOf(sign)).replace(/[‹›|]/g, '').length;
  const state = EditorState.create({
    doc: text.replace(/[‹›|]/g, ''),
    selection: text.includes('|')
      ? { anchor: place('|') }
      : { anchor: place('‹'), head: place('›') },
    extensions: [scrollMarkdown, fenceEdges],
  });
  const changes = { from: place('‹'), to: place('›') };
  expect(state.update({ changes, userEvent: 'delete' }).docChanged).toBe(!stays);
});

it.each([
  ['글\n|```\n가\n```', 'x', '글\nx|\n```\n가\n```'],
  ['```\n가\n|```', 'x', '```\n가\nx|\n```'],
  ['```\n가\n```|\n글', 'x', '```\n가\n```\nx|\n글'],
  ['> - ```\n>   가\n>   ``` |', 'x', '> - ```\n>   가\n>   ``` \n>   x|'],
  ['> - |```\n>   가\n>   ```', 'x', '> - x|\n>   ```\n>   가\n>   ```'],
  ['|```\n가\n```', 'x\n', 'x\n|```\n가\n```'],
  ['|```\n가\n```', '`', '`|\n```\n가\n```'],
  ['```\n가\n|```', '`', '```\n가\n`|\n```'],
  ['|```\n가', '`', '`|```\n가'],
  ['```|\n가\n```', 'x', '```x|\n가\n```'],
  ['```\n가\n```|', '`', '```\n가\n````|'],
  ['글\n```|', 'x', '글\n```x|'],
  ['글\n   |```\n가\n```', ' ', '글\n    |\n   ```\n가\n```'],
  ['```\n가\n   |```\n글', ' ', '```\n가\n    |\n   ```\n글'],
  ['- 글\n |```\n가\n```', ' ', '- 글\n  |\n ```\n가\n```'],
  ['글\n  |```\n가\n```', ' ', '글\n   |```\n가\n```'],
  ['```\n    가\n    ``|', '`', '```\n    가\n```|'],
  ['> - ~~~\n>       가\n>       ~~|\n\n글', '~', '> - ~~~\n>       가\n>   ~~~|\n\n글'],
  ['````\n    가\n    ``|', '`', '````\n    가\n    ```|'],
])('in %j, %j is written on a line of its own: %j', (text, insert, expected) => {
  const state = openSelected(text, [scrollMarkdown, fenceEdges]);
  const after = state.update(state.replaceSelection(insert), { userEvent: 'input.type' }).state;
  expect(showCursor(after)).toBe(expected);
});

it.each([
  ['```\n가 ‹나\n›```', '', '```\n가 |\n```'],
  ['글 ‹말\n›```\n가\n```', 'x', '글 x|\n```\n가\n```'],
  ['```\n가\n```‹\n글› 말', '', '```\n가\n```|\n 말'],
  ['```\n가\n```‹\n글› 말', 'x', '```\n가\n```\nx| 말'],
  ['```\n‹가\n›```', '', '```\n|```'],
  ['```js‹\n가\n›```', 'x', '```js\nx|\n```'],
  ['글\n‹\n›```\n가\n```', 'x', '글\nx|\n```\n가\n```'],
  ['글 ‹말\n ›  ```\n   가\n   ```', 'x\n ', '글 x\n |  ```\n   가\n   ```'],
  ['글 ‹말\n>› ```\n> 가\n> ```', 'x', '글 x|\n> ```\n> 가\n> ```'],
  ['```\n가\n```‹\n글›\n말', '', '```\n가\n```|\n말'],
])('in %j, a fence beside the selection stays when %j takes its place: %j', (...row) => {
  const [text, insert, expected] = row;
  const state = openSelected(text, [scrollMarkdown, fenceEdges]);
  const userEvent = insert === '' ? 'delete.selection' : 'input.type';
  const after = state.update(state.replaceSelection(insert), { userEvent }).state;
  expect(showCursor(after)).toBe(expected);
});

it.each([
  ['‹>›|```\n> 가\n> ```\n글', '|```\n가\n```\n글'],
  ['> ‹>›|```\n> > 가\n> >\n> > ```\n글', '> |```\n> 가\n> \n> ```\n글'],
  ['|‹>› ```\n> 가\n> ```', '| ```\n 가\n ```'],
  ['1. 글\n   - 안\n  ‹  ›|```\n     가\n     ```', '1. 글\n   - 안\n  |```\n  가\n  ```'],
  ['-|‹ ›```\n  가\n  ```', null],
  ['|‹`›``\n 가\n```', '|``\n 가\n```'],
  ['- 글\n‹  ›|```\n  가\n  ```', '- 글\n|```\n  가\n  ```'],
  ['글\n---‹\n- [ ] ›|말', '글\n- [ ] |말'],
  ['글|‹\n›---\n말', '글|\n말'],
  ['글\n---|‹\n›말', null],
  ['--- 오후 ---‹\n›|말', null],
  ['<!-- 글 -->‹\n- ›|말', null],
  ['```\n가\n    |‹\n›```\n나', '```\n가\n|```\n나'],
  ['> 가\n> ‹\n›|> ```\n> 나\n> ```', '> 가\n> |```\n> 나\n> ```'],
  ['```\n>|‹\n›```', null],
])(
  'code, a rule and an empty line above a fence go as a whole or stay: %j becomes %j',
  (text, expected) => {
    const place = (sign: string) => text.slice(0, text.indexOf(sign)).replace(/[‹›|]/g, '').length;
    const state = EditorState.create({
      doc: text.replace(/[‹›|]/g, ''),
      selection: { anchor: place('|') },
      extensions: [scrollMarkdown, fenceEdges],
    });
    const changes = { from: place('‹'), to: place('›') };
    const tr = state.update({ changes, userEvent: 'delete.backward' });
    const { head } = tr.newSelection.main;
    const after = `${tr.newDoc.sliceString(0, head)}|${tr.newDoc.sliceString(head)}`;
    expect(tr.docChanged ? after : null).toBe(expected);
  },
);
