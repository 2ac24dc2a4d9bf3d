import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { dropPlaces } from './drop-places';

// What is selected between "‹" and "›" is dragged to "|".
it.each([
  ['‹글› https://a.^b 말', ' https://a.b ‹글› 말'],
  ['‹글› [가](a.^b) 말', ' [가](a.b)‹글› 말'],
  ['‹글› 가[§^1] 말', ' 가[§1]‹글› 말'],
  ['‹글› 가 <!-^- 나 -->', ' 가 <!--‹글› 나 -->'],
  ['‹글› *^*가** 말', ' **‹글›가** 말'],
  ['‹글›\n>^ 가', '\n> ‹글›가'],
  ['‹글› 가^나', ' 가‹글›나'],
  ['‹글›\n^| 가 | 나 |', '\n| ‹글›가 | 나 |'],
  ['‹글›\n| 가 | 나 |^', '\n| 가 | 나‹글› |'],
  ['‹글›\n| 가^ | 나 |', '\n| 가‹글› | 나 |'],
  // These stay where they were.
  ['‹글›\n`^``\n가\n```', null],
  ['‹글›\n```mermaid^ x\n가\n```', null],
  ['‹글›\n| 가 |\n| - |^', null],
  ['글^\n```\n가\n‹```›', null],
  ['- 가\n^  ```\n‹  ›나\n  ```', null],
  ['```\n가^\n‹나\n```\n글›', null],
  ['```^\n‹나\n```›\n글', null],
])('in %j, what is dropped tears no sign and no code: %j', (text, expected) => {
  const place = (sign: string) => text.slice(0, text.indexOf(sign)).replace(/[‹›^]/g, '').length;
  const [from, to, at] = [place('‹'), place('›'), place('^')];
  const state = EditorState.create({
    doc: text.replace(/[‹›^]/g, '').replace('§', '^'),
    selection: { anchor: from, head: to },
    extensions: [scrollMarkdown, dropPlaces],
  });
  const changes = state.changes([
    { from, to },
    { from: at, insert: state.sliceDoc(from, to) },
  ]);
  const selection = { anchor: changes.mapPos(at, -1), head: changes.mapPos(at, 1) };
  const tr = state.update({ changes, selection, userEvent: 'move.drop' });
  const { main } = tr.newSelection;
  const parts = [[0, main.from], [main.from, main.to], [main.to]].map(([start = 0, end]) =>
    tr.newDoc.sliceString(start, end),
  );
  const after = `${parts[0]}‹${parts[1]}›${parts[2]}`.replace('^', '§');
  expect(tr.docChanged ? after : null).toBe(expected);
});
