import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { keptMarks } from '../marks/kept-marks';
import { openSelected, showCursor } from '../test-selected-text';
import { halfFences } from './half-fences';
import { copiedText } from './returned-text';

// Between "‹" and "›" stands what is selected; "|" shows the cursor behind what is written in its place.
it.each([
  ['글 ‹가\n```js\n나\n›다\n```\n뒤', '', '글 |\n```js\n다\n```\n뒤'],
  ['글‹\n```›js\n나\n```', '', '글|\n```js\n나\n```'],
  ['글 ‹가\n> ```›js\n> 나\n> ```', 'x', '글 x|\n> ```js\n> 나\n> ```'],
  ['글 ‹가\n```\n나› 다\n```', 'x', '글 x|\n```\n 다\n```'],
  ['‹가\n```\n›\n다\n```', '', '|```\n\n다\n```'],
  ['> ```\n> ‹가\n> ```\n```\n나›다\n```', '', '|\n```\n다\n```'],
  ['> ‹가\n> ```\n> 나›다\n> ```', '', '> |\n> ```\n> 다\n> ```'],
  ['```\n가\n‹나\n```\n글› 뒤', 'x', '```\n가\nx|\n```\n 뒤'],
  ['```\n가‹나\n```\n글\n~~~\n다›라\n~~~', '', '```\n가|\n```\n~~~\n라\n~~~'],
  ['```\n가\n‹```\n글› 뒤', 'x', '```\n가\n```\nx| 뒤'],
  ['```\n가‹나\n```\n글› 뒤', '~~~\nx\n~~~', '```\n가\n```\n~~~\nx\n~~~|\n 뒤'],
  ['```\n가‹나\n```\n**›글** 뒤', 'x', '```\n가x|\n```\n**글** 뒤'],
  ['```\n가\n```‹\n글›\n뒤', '', '```\n가\n```|\n뒤'],
  // Nothing is left of the code.
  ['앞\n```\n‹나\n```\n글› 뒤', '', '앞\n| 뒤'],
  ['앞\n‹```mermaid\n나›\n```\n뒤', 'x', '앞\nx|\n뒤'],
  ['```\n‹나\n```\n글›', 'x', '```\nx|\n```'],
  ['글\n‹```\n가›\n나', '```\n다', '글\n```\n다|\n나'],
  ['앞\n```js‹\n가\n```\n글› 뒤', 'x', '앞\nx| 뒤'],
  // Nobody means a word for all that follows.
  ['> ```\n> 가\n> ‹```›\n뒤', 'x', '> ```\n> 가\n> x|\n> ```\n뒤'],
  ['‹```js›\n가\n```\n뒤', 'x', 'x|\n```js\n가\n```\n뒤'],
  ['```\n가\n‹```\n›뒤', 'x', '```\n가\nx|\n```\n뒤'],
  ['```\n가\n‹```›\n뒤', '~', '```\n가\n~|\n뒤'],
  ['‹```\n가\n```›\n뒤', 'x', 'x|\n뒤'],
  // A fence alone goes, and so does a whole block.
  ['‹```\n›나\n```', '', '|나\n```'],
  ['앞\n‹글\n```\n나\n```\n›뒤', '', '앞\n|뒤'],
  ['```\n가‹나\n다›라\n```', '', '```\n가|라\n```'],
])('of %j, overwritten with %j, stays %j', (text, written, expected) => {
  const state = openSelected(text, [scrollMarkdown, keptMarks, halfFences]);
  const userEvent = written === '' ? 'delete.selection' : 'input.type';
  const after = state.update(state.replaceSelection(written), { userEvent }).state;
  expect(showCursor(after)).toBe(expected);
});

it('stays when the selected lines go as a whole', () => {
  const state = EditorState.create({
    doc: '글\n```\n가\n나\n```',
    selection: { anchor: 8, head: 13 },
    extensions: [scrollMarkdown, halfFences],
  });
  const lines = { changes: { from: 7, to: 13 }, userEvent: 'delete.line' };
  expect(state.update(lines).state.doc.toString()).toBe('글\n```\n가\n```');
  const block = { changes: { from: 5, to: 13 }, userEvent: 'delete.line' };
  expect(state.update(block).state.doc.toString()).toBe('글\n');
  const within = state.update({ selection: { anchor: 3, head: 7 } }).state;
  const begun = { changes: { from: 1, to: 7 }, userEvent: 'delete.line' };
  expect(within.update(begun).state.doc.toString()).toBe('글\n```\n나\n```');
  // The first fence alone goes.
  const fence = state.update({ selection: { anchor: 2, head: 5 } }).state;
  const line = { changes: { from: 1, to: 5 }, userEvent: 'delete.line' };
  expect(fence.update(line).state.doc.toString()).toBe('글\n가\n나\n```');
});

it.each([
  ['글 ‹가\n```js\n나\n›다\n```', '가\n```js\n나\n```\n'],
  ['```js\n가‹나\n```\n글›', '```js\n나\n```\n글'],
  ['```\n‹가\n›나\n```', '가\n'],
  ['‹글\n```\n가\n```\n›나', '글\n```\n가\n```\n'],
  ['```js‹\n가\n```\n글›', '```js\n가\n```\n글'],
  ['```\n가\n‹```\n글\n```\n›나\n```', '글\n'],
])('of %j, %j is copied', (text, expected) => {
  const state = openSelected(text, [scrollMarkdown, halfFences]);
  expect(copiedText(state)).toBe(expected);
});

it.each([
  ['input.paste', 6],
  ['input.drop', 6],
  ['input.drop', 3],
])('code holds fences that come into it by %s at %i', (userEvent, from) => {
  const state = EditorState.create({
    doc: '```\n가나\n```\n글',
    extensions: [scrollMarkdown, halfFences],
  });
  const changes = { from, insert: '\n```\n다\n```' };
  const { newDoc } = state.update({ changes, userEvent });
  const [first, last] = [newDoc.line(1), newDoc.line(newDoc.lines - 1)];
  expect([first.text, last.text, newDoc.lines]).toEqual(['````', '````', 7]);
});
