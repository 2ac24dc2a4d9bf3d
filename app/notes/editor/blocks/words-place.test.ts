import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { wordsPlaces } from './words-place';

it.each([
  ['- ```\n  글\n  `|``', '가', '- ```\n  글\n  가|\n  ```'],
  // Alone it is none yet.
  ['``|`', '가', '``가|`'],
  ['|---', '가', '가|\n---'],
  ['|---', '가\n', '가\n|---'],
  ['|---', '(', '(|\n---'],
  ['|---', '-', '-|---'],
  ['-|-- 오후 ---', '가', '가|\n--- 오후 ---'],
  // That is the name of a rule.
  ['---|', '가', '---가|'],
  ['--- | ---', '가', '--- 가| ---'],
  ['**|**', '가', '**가|**'],
  ['**가*|* 나', ' ', '**가** | 나'],
  ['나 =|=가==', '다', '나 다|==가=='],
  ['**가*|* 나', '*', '**가**|* 나'],
  ['2*|*3', '가', '2*가|*3'],
  ['> - ```\n|>   글\n>   ```', '가', '> - ```\n>   가|글\n>   ```'],
  ['- ```\n |   글\n  ```', '가', '- ```\n  가|  글\n  ```'],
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
