import { EditorSelection, EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { wordsPlaces } from './words-place';

it.each([
  ['|- [ ] 일', '- [ ] |일'],
  ['  - |[ ] 일', '  - [ ] |일'],
  ['-| 일', '- |일'],
  ['|> 일', '> |일'],
  ['|# 일', '# |일'],
  ['|  일', '|  일'],
  ['- ```\n  글\n  `|``', '- ```\n  글\n  |```'],
  ['```\n|- 일\n```', '```\n|- 일\n```'],
  // Whole lines are selected from start to start.
  ['^- 가\n|- 일', '^- 가\n|- 일'],
  ['^> 가\n> |일', '^> 가\n|> 일'],
  ['^- 가\n1|월', '^- 가\n|1월'],
  ['- ^가\n  - |[ ] 일', '^- 가\n|  - [ ] 일'],
  ['# ^가\n나다|', '^# 가\n|나다'],
  ['  ^가\n나다|', '^  가\n|나다'],
  ['- |[ ] 일\n- 가^나', '- [ ] |일\n- 가^나'],
])('down and up lead from %j on to %j', (text, expected) => {
  const place = (sign: string, other: string) => text.replace(other, '').indexOf(sign);
  const [head, anchor] = [place('|', '^'), place('^', '|')];
  const column = 7;
  const range =
    anchor < 0
      ? EditorSelection.cursor(head, 0, undefined, column)
      : EditorSelection.range(anchor, head, column);
  const doc = text.replace(/[|^]/g, '');
  const { newSelection } = EditorState.create({
    doc,
    extensions: [scrollMarkdown, wordsPlaces],
  }).update({ selection: EditorSelection.create([range]) });
  const { main } = newSelection;
  const shown = `${doc.slice(0, main.head)}|${doc.slice(main.head)}`;
  expect(shown).toBe(expected.replace('^', ''));
  expect(main.anchor).toBe(anchor < 0 ? main.head : expected.replace('|', '').indexOf('^'));
  expect(main.goalColumn).toBe(column);
});

it('the key that deletes a line leads to the words of the next one', () => {
  const state = EditorState.create({
    doc: '가나\n- [ ] 일',
    selection: { anchor: 2 },
    extensions: [scrollMarkdown, wordsPlaces],
  });
  const tr = state.update({
    changes: { from: 0, to: 3 },
    selection: EditorSelection.create([EditorSelection.cursor(2, 0, undefined, 7)]),
    userEvent: 'delete.line',
  });
  expect(tr.newSelection.main.head).toBe('- [ ] '.length);
});

it('Home and a press lead before an item', () => {
  const state = EditorState.create({
    doc: '- 일',
    selection: { anchor: 3 },
    extensions: wordsPlaces,
  });
  expect(state.update({ selection: { anchor: 0 } }).newSelection.main.head).toBe(0);
});

it.each([
  ['- ```\n  글\n  `|``', '가', '- ```\n  글\n  가|\n  ```'],
  // Alone it is none yet.
  ['``|`', '가', '``가|`'],
  ['|---', '가', '가|\n---'],
  ['|---', '가\n', '가\n|---'],
  ['-|-- 오후 ---', '가', '가|\n--- 오후 ---'],
  // That is the name of a rule.
  ['---|', '가', '---가|'],
  ['**|**', '가', '**가|**'],
  ['**가*|* 나', ' ', '**가** | 나'],
  ['나 =|=가==', '다', '나 다|==가=='],
  ['**가*|* 나', '*', '**가**|* 나'],
  ['2*|*3', '가', '2*가|*3'],
  ['**2*|**', '3', '**2*3|**'],
])('amid the signs of %j, %j is written beside them: %j', (text, written, expected) => {
  const state = openSelected(text, [scrollMarkdown, wordsPlaces]);
  const after = state.update(state.replaceSelection(written), { userEvent: 'input.type' }).state;
  expect(showCursor(after)).toBe(expected);
});

it.each([
  ['- ^[ ] 일', '- [ ] 3시^일'],
  ['1.^ 일', '1. 3시^일'],
  ['[[^다른]]', '3시^[[다른]]'],
  ['글 [[다른|^이름]]', '글 3시^[[다른|이름]]'],
  ['[[다^른]]', '[[다른]]3시^'],
  ['글^ [[다른]]', '글3시^ [[다른]]'],
])('words that are dropped in %j leave items and links as they are: %j', (text, expected) => {
  const from = text.indexOf('^');
  const state = EditorState.create({
    doc: text.replace('^', ''),
    extensions: [scrollMarkdown, wordsPlaces],
  });
  const drop = { changes: { from, insert: '3시' }, selection: { anchor: from + 2 } };
  const after = state.update({ ...drop, userEvent: 'input.drop' }).state;
  const { head } = after.selection.main;
  expect(`${after.sliceDoc(0, head)}^${after.sliceDoc(head)}`).toBe(expected);
});
