import { EditorSelection, EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { cursorKeys } from './cursor-keys';
import { scrollMarkdown } from './markdown';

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
    extensions: [scrollMarkdown, cursorKeys],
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
    extensions: [scrollMarkdown, cursorKeys],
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
    extensions: cursorKeys,
  });
  expect(state.update({ selection: { anchor: 0 } }).newSelection.main.head).toBe(0);
});
