import { EditorSelection, EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { wordsPlaces } from './words-place';

/** Writes at "|", where down and up have kept to a column. */
function write(text: string, written: string, column?: number): string {
  const cursor = EditorSelection.cursor(text.indexOf('|'), 0, undefined, column);
  const state = EditorState.create({
    doc: text.replace('|', ''),
    selection: EditorSelection.create([cursor]),
    extensions: [scrollMarkdown, wordsPlaces],
  });
  const after = state.update(state.replaceSelection(written), { userEvent: 'input.type' }).state;
  const { head } = after.selection.main;
  return `${after.sliceDoc(0, head)}|${after.sliceDoc(head)}`;
}

it.each([
  ['|- [ ] 일', '가', '- [ ] 가|일'],
  ['> |1. 일', '가 나', '> 1. 가 나|일'],
  ['|> 일', '가', '> 가|일'],
  ['  - |[ ] 일', '가', '  - [ ] 가|일'],
  ['-| 일', '가', '- 가|일'],
  ['- ```\n  글\n  `|``', '가', '- ```\n  글\n  가|\n  ```'],
  // What makes another line of it stays.
  ['|- 일', ' ', ' |- 일'],
  ['|2. 일', '1', '1|2. 일'],
  ['|- 일', '> ', '> |- 일'],
  ['- [|] 일', 'x', '- [x|] 일'],
  ['|# 일', '가', '가|# 일'],
  ['|  일', '가', '가|  일'],
  ['```\n|- 일\n```', '가', '```\n가|- 일\n```'],
])('in %j, %j is written at its place: %j', (text, written, expected) => {
  expect(write(text, written, 0)).toBe(expected);
});

it.each([
  ['**가*|* 나', ' ', '**가** | 나'],
  ['나 =|=가==', '다', '나 다|==가=='],
  ['**가*|* 나', '*', '**가**|* 나'],
  ['2*|*3', '가', '2*가|*3'],
])('amid the signs of %j, %j is written beside them: %j', (text, written, expected) => {
  expect(write(text, written)).toBe(expected);
});

it('who comes before an item by Home or a press writes there', () => {
  expect(write('|- [ ] 일', '가')).toBe('가|- [ ] 일');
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
