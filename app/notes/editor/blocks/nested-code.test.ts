import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { nestedCode } from './nested-code';

// What is selected between "‹" and "›" makes way for what is written; "|" shows the cursor after it.
it.each([
  ['- 가\n  ```\n‹  나›\n  ```', 'x', '- 가\n  ```\n  x|\n  ```'],
  ['- 가\n  ```\n‹  나›\n  ```', '', '- 가\n  ```\n  |\n  ```'],
  ['1. 가\n\t```\n\t나‹›다\n\t```', 'x\ny', '1. 가\n\t```\n\t나x\n\ty|다\n\t```'],
  ['- 가\n  ```\n‹  ›나\n  ```', '', '- 가\n  ```\n  |나\n  ```'],
  ['> ```\n‹> 나\n> 다›\n> ```', 'x', '> ```\n> x|\n> ```'],
  ['- 가\n  ```\n‹  나\n›  다\n  ```', '', '- 가\n  ```\n|  다\n  ```'],
  ['> ```‹›\n> 나\n> ```', '\n', '> ```\n> |\n> 나\n> ```'],
  ['- 가\n  ```\n  나\n‹  ```\n›다', '', '- 가\n  ```\n  나\n|다'],
  ['> ```\n‹›> 나\n> ```', '\n', '> ```\n> \n|> 나\n> ```'],
  ['- 가\n  ```\n      나‹›\n  ```', 'x', '- 가\n  ```\n      나x|\n  ```'],
  ['  ```\n‹  나›\n  ```', 'x', '  ```\nx|\n  ```'],
  ['- 가\n‹  나›\n  다', 'x', '- 가\nx|\n  다'],
])('in %j, overwritten with %j, code stays where it stands: %j', (text, written, expected) => {
  const state = openSelected(text, [scrollMarkdown, nestedCode]);
  const userEvent = written === '' ? 'delete.selection' : 'input.type';
  const after = state.update(state.replaceSelection(written), { userEvent }).state;
  expect(showCursor(after)).toBe(expected);
});

it('moves out of its quote as a whole', () => {
  const doc = '> ```\n> 가\n> ```';
  const state = EditorState.create({ doc, extensions: [scrollMarkdown, nestedCode] });
  const changes = [0, 6, 10].map((from) => ({ from, to: from + 2 }));
  const { newDoc } = state.update({ changes, userEvent: 'input.format' });
  expect(newDoc.toString()).toBe('```\n가\n```');
});

it.each([
  ['글 ‹말›\n- ```\n^  가\n  ```', '글 \n- ```\n  말  가\n  ```'],
  ['- 글\n‹말\n›  ```\n^  가\n  ```', '- 글\n  ```\n  말\n  가\n  ```'],
])('takes in what is dropped before one of its lines: %j', (text, expected) => {
  const place = (sign: string) => text.slice(0, text.indexOf(sign)).replace(/[‹›^]/g, '').length;
  const [from, to] = [place('‹'), place('›')];
  const state = EditorState.create({
    doc: text.replace(/[‹›^]/g, ''),
    selection: { anchor: from, head: to },
    extensions: [scrollMarkdown, nestedCode],
  });
  const insert = state.sliceDoc(from, to);
  const changes = [
    { from, to },
    { from: place('^'), insert },
  ];
  const { newDoc } = state.update({ changes, userEvent: 'move.drop' });
  expect(newDoc.toString()).toBe(expected);
});
