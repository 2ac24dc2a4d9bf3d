import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { wordsPlaces } from './words-place';

it.each([
  ['|- [ ] 일', '가', '- [ ] 가|일'],
  ['> |1. 일', '가 나', '> 1. 가 나|일'],
  ['|> 일', '가', '> 가|일'],
  // What makes another line of it stays.
  ['|- 일', ' ', ' |- 일'],
  ['|2. 일', '1', '1|2. 일'],
  ['|- 일', '> ', '> |- 일'],
  ['-| [ ] 일', 'x', '-x| [ ] 일'],
  ['|# 일', '가', '가|# 일'],
  ['|  일', '가', '가|  일'],
  ['```\n|- 일\n```', '가', '```\n가|- 일\n```'],
])('in %j, %j is written at its place: %j', (text, written, expected) => {
  const state = EditorState.create({
    doc: text.replace('|', ''),
    selection: { anchor: text.indexOf('|') },
    extensions: [scrollMarkdown, wordsPlaces],
  });
  const after = state.update(state.replaceSelection(written), { userEvent: 'input.type' }).state;
  const { head } = after.selection.main;
  expect(`${after.sliceDoc(0, head)}|${after.sliceDoc(head)}`).toBe(expected);
});
