import { insertNewlineAndIndent } from '@codemirror/commands';
import { EditorSelection, EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { wholeLines } from './whole-lines';

it.each([
  ['three presses', 'input.type', '가', '둘', '가\n둘'],
  ['three presses', 'input.paste', '가\n', '둘', '가\n둘'],
  ['three presses', 'delete.selection', '', '둘', '둘'],
  // Phones delete as they write.
  ['three presses', 'input.type', '', '둘', '둘'],
  ['keys', 'input.type', '가', '- [ ] 둘', '가\n- [ ] 둘'],
  ['keys', 'input.type', '가', '| 둘 |', '가\n| 둘 |'],
  ['keys', 'input.type', '가', '둘', '가둘'],
])('of a line selected with %s, %s of %j before %j leaves %j', (...row) => {
  const [how, userEvent, insert, next, expected] = row;
  const range = how === 'keys' ? EditorSelection.range : EditorSelection.undirectionalRange;
  const state = EditorState.create({
    doc: `- [ ] 하나\n${next}`,
    selection: EditorSelection.create([range(0, 9)]),
    extensions: wholeLines,
  });
  const after = state.update(state.replaceSelection(insert), { userEvent }).state;
  expect(after.doc.toString()).toBe(expected);
  expect(after.selection.main.head).toBe(insert.length);
});

it('an empty line that was pressed three times takes what is written', () => {
  const selection = EditorSelection.create([EditorSelection.undirectionalRange(0, 1)]);
  const state = EditorState.create({ doc: '\n둘', selection, extensions: wholeLines });
  const { newDoc } = state.update(state.replaceSelection('가'), { userEvent: 'input.type' });
  expect(newDoc.toString()).toBe('가\n둘');
});

it.each([
  [6, '- [ ] 가\n- [ ] 둘'],
  // Whoever selects the line break alone wants to be rid of it.
  [8, '- [ ] 하나가- [ ] 둘'],
])('from %i on, words written before a quest leave %j', (from, expected) => {
  const state = EditorState.create({
    doc: '- [ ] 하나\n- [ ] 둘',
    selection: { anchor: from, head: 9 },
    extensions: wholeLines,
  });
  const { newDoc } = state.update(state.replaceSelection('가'), { userEvent: 'input.type' });
  expect(newDoc.toString()).toBe(expected);
});

it.each([
  // Words keep the signs of the line in which they stood alone.
  ['- [ ] ‹하나\n- [x] ›둘', '- [x] |둘'],
  ['## ‹하나\n둘 ›셋', '|셋'],
  ['‹글\n- 하나 ›둘', '- |둘'],
  // Among its signs the next letter would make plain text of it.
  ['- ‹하나\n둘\n›> 셋', '> |셋'],
  ['‹- 하나\n›- [ ] 둘', '- [ ] |둘'],
  ['- ‹하나\n›- ', '- |'],
  ['- ‹하나\n- 둘›', '- |'],
  ['- ‹하나\n  둘 ›셋', '- |셋'],
  // What stands below others keeps a line of its own.
  ['- [ ] 하나 ‹둘\n›- [x] 셋', '- [ ] 하나 |\n- [x] 셋'],
  ['- 하나 ‹둘\n- ›[ ] 셋', '- 하나 |\n- [ ] 셋'],
  ['하나 ‹둘\n›| 셋 |', '하나 |\n| 셋 |'],
  ['- 하나 ‹둘\n- ›셋', '- 하나 |셋'],
  ['> 하나‹\n›> ## 둘', '> 하나|둘'],
  ['하나 ‹둘\n›셋', '하나 |셋'],
  ['```\n하나 ‹둘\n›- 셋\n```', '```\n하나 |- 셋\n```'],
])('what is selected in %j leaves %j when it is deleted', (text, expected) => {
  const state = openSelected(text, [scrollMarkdown, wholeLines]);
  const deleted = state.update(state.replaceSelection(''), { userEvent: 'delete.selection' }).state;
  expect(showCursor(deleted)).toBe(expected);
});

it('a line that is cut without a selection leaves the cursor at the words of the next one', () => {
  const state = EditorState.create({
    doc: '- 가\n- [ ] 나',
    selection: { anchor: 2 },
    extensions: [scrollMarkdown, wholeLines],
  });
  const tr = state.update({ changes: { from: 0, to: 4 }, userEvent: 'delete.cut' });
  expect(tr.newSelection.main.head).toBe(6);
});

it('a blank line is written on before a quest', () => {
  const state = EditorState.create({
    doc: '글\n\n- [ ] 가',
    selection: { anchor: 2, head: 3 },
    extensions: [scrollMarkdown, wholeLines],
  });
  const { newDoc } = state.update(state.replaceSelection('나'), { userEvent: 'input.type' });
  expect(newDoc.toString()).toBe('글\n나\n- [ ] 가');
});

it('leaves the next line as deep as it is when Enter takes lines away', () => {
  let state = EditorState.create({
    doc: '- 가\n  - 나\n- 다',
    selection: { anchor: 4, head: 10 },
    extensions: [scrollMarkdown, wholeLines],
  });
  insertNewlineAndIndent({ state, dispatch: (tr) => (state = tr.state) });
  expect(state.doc.toString()).toBe('- 가\n\n- 다');
});

it('loses nothing that is dragged to the signs of its own line', () => {
  const state = EditorState.create({
    doc: '- 가 나\n다 라',
    selection: { anchor: 2, head: 7 },
    extensions: [scrollMarkdown, wholeLines],
  });
  const changes = [
    { from: 1, insert: '가 나\n다' },
    { from: 2, to: 7 },
  ];
  const { newDoc } = state.update({ changes, userEvent: 'move.drop' });
  expect(newDoc.toString()).toBe('-가 나\n다  라');
});
