import { history, undo } from '@codemirror/commands';
import type { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected } from '../test-selected-text';
import { emptyMarks, removeEmptyMarks } from './empty-marks';
import { leaveMarks } from './mark-keys';

const open = (text: string): EditorState =>
  openSelected(text, [history(), scrollMarkdown, emptyMarks]);

it.each([
  ['가 **|** 나', '가  나'],
  ['가 ==***|***==', '가 '],
  ['가 **나*|*', '가 **나**'],
  ['네~|~! 가', '네~~! 가'],
])('Backspace leaves %j as %j', (text, expected) => {
  let state = open(text);
  removeEmptyMarks({ state, dispatch: (tr) => (state = tr.state) });
  expect(state.doc.toString()).toBe(expected);
});

it('marks that a press put around the cursor go when it leaves them without a word', () => {
  const userEvent = 'input.format';
  let state = open('가| 나').update({ changes: { from: 0, insert: '다' }, userEvent }).state;
  state = state.update({
    changes: { from: 2, insert: '****' },
    selection: { anchor: 4 },
    userEvent,
  }).state;
  expect(state.update({ selection: { anchor: 4 } }).newDoc.toString()).toBe('다가**** 나');
  const written = state.update({ changes: { from: 4, insert: '라' } }).state;
  expect(written.update({ selection: { anchor: 0 } }).newDoc.toString()).toBe('다가**라** 나');
  state = state.update({ selection: { anchor: 5 } }).state;
  expect([state.doc.toString(), state.selection.main.head]).toEqual(['다가 나', 2]);
  undo({ state, dispatch: (tr) => (state = tr.state) });
  expect(state.doc.toString()).toBe('가 나');
});

it('marks that stood beside those stay, and marks within those go with them', () => {
  const userEvent = 'input.format';
  const press = (state: EditorState, mark: string) => {
    const { head } = state.selection.main;
    const changes = { from: head, insert: mark + mark };
    return state.update({ changes, selection: { anchor: head + mark.length }, userEvent }).state;
  };
  let state = press(press(open('*|*가**'), '~~'), '==');
  expect(state.update({ selection: { anchor: 0 } }).newDoc.toString()).toBe('**가**');
  // Enter leaves them as well.
  leaveMarks({ state, dispatch: (tr) => (state = tr.state) });
  expect(state.doc.toString()).toBe('**가**');
});
