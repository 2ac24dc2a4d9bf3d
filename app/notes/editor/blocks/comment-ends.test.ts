import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { commentEnds } from './comment-ends';
import { copiedText } from './returned-text';

it.each([
  ['<!-- ‹메모 -->›\n글', '<!-- x| -->\n글'],
  ['<!-- 가 ‹나 --›>\n글', '<!-- 가 x| -->\n글'],
  ['<!--\n가‹나\n-->\n글› 말', '<!--\n가x|\n-->\n 말'],
  ['<!-- ‹메모 -->\n›글', '<!-- x| -->\n글'],
  ['<!-- 메모 -‹->\n글› 말', '<!-- 메모 -x| -->\n 말'],
  ['<!-- 메모‹ -->›\n글', '<!-- 메모x| -->\n글'],
  ['<!--\n메모\n‹-->›\n글', '<!--\n메모\nx|\n-->\n글'],
  ['‹<!-- 메모 -->›\n글', 'x|\n글'],
  ['<!-- ‹메모› -->\n글', '<!-- x| -->\n글'],
])('%j, written over, becomes %j', (text, expected) => {
  const state = openSelected(text, [scrollMarkdown, commentEnds]);
  const after = state.update(state.replaceSelection('x'), { userEvent: 'input.type' }).state;
  expect(showCursor(after)).toBe(expected);
});

it.each(['', '-'])('the end of a comment makes way for %j: it goes or is written anew', (text) => {
  const state = openSelected('<!--\n메모\n‹-->›\n글', [scrollMarkdown, commentEnds]);
  const after = state.update(state.replaceSelection(text), { userEvent: 'input.type' }).state;
  expect(after.doc.toString()).toBe(`<!--\n메모\n${text}\n글`);
});

it.each(['<!--\n메모\n‹-->›\n글', '<!--\n메모\n‹-->\n›글', '<!-- 메모 ‹-->›\n글'])(
  'the end of %j stays when it is dragged away alone',
  (text) => {
    const state = openSelected(text, [scrollMarkdown, commentEnds]);
    const { from, to } = state.selection.main;
    const changes = [
      { from, to },
      { from: state.doc.length, insert: '-->' },
    ];
    expect(state.update({ changes, userEvent: 'move.drop' }).docChanged).toBe(false);
  },
);

it('half a comment is copied with an end', () => {
  const doc = '글\n<!--\n메모\n-->';
  const state = EditorState.create({
    doc,
    selection: { anchor: 0, head: 8 },
    extensions: [scrollMarkdown, commentEnds],
  });
  expect(copiedText(state)).toBe('글\n<!--\n메 -->');
});

it('the end of a comment stays when lines selected up to amid it are deleted', () => {
  const state = openSelected('<!--\n가\n‹나\n-›->\n글', [scrollMarkdown, commentEnds]);
  const after = state.update({ changes: { from: 7, to: 13 }, userEvent: 'delete.line' }).state;
  expect(after.doc.toString()).toBe('<!--\n가\n\n-->\n글');
});
