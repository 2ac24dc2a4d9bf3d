import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { keptMarks } from '../marks/kept-marks';
import { pastedLines } from './pasted-lines';

it.each([
  ['- [ ] 하나\n- [ ] ', '- [x] 둘\n- 셋', '- [ ] 하나\n- [x] 둘\n- 셋'],
  ['> - ', '1. 하나\n2. 둘', '> 1. 하나\n> 2. 둘'],
  ['- 하나\n  - ', '- 둘\n  - 셋\n\n- 넷', '- 하나\n  - 둘\n    - 셋\n\n  - 넷'],
  ['- 하나\n    - ', '  - 둘\n  - 셋', '- 하나\n    - 둘\n    - 셋'],
  ['- ', '  - 하나\n- 둘', '- 하나\n- 둘'],
  ['- [ ] ', '하나\n- 둘', '- [ ] 하나\n- 둘'],
  ['- 하나', '- 둘', '- 하나- 둘'],
  ['', '- 하나', '- 하나'],
  ['```\n- ', '- 하나', '```\n- - 하나'],
])('behind %j, a pasted %j makes %j', (doc, pasted, expected) => {
  const state = EditorState.create({
    doc,
    selection: { anchor: doc.length },
    extensions: [scrollMarkdown, pastedLines],
  });
  const tr = state.update({ ...state.replaceSelection(pasted), userEvent: 'input.paste' });
  expect(tr.newDoc.toString()).toBe(expected);
  expect(tr.newSelection.main.head).toBe(expected.length);
});

it('leaves a line that comes in above an empty item as it is', () => {
  const state = EditorState.create({
    doc: '- ',
    selection: { anchor: 2 },
    extensions: [scrollMarkdown, pastedLines],
  });
  const tr = state.update({
    changes: { from: 0, insert: '- 1. 하나\n' },
    userEvent: 'input.paste',
  });
  expect(tr.newDoc.toString()).toBe('- 1. 하나\n- ');
});

const code = '```\na\n```';

it.each([
  ['- 하나|', '- 둘\n- 셋', '- 하나\n- 둘\n- 셋|'],
  ['  - 하나|\n글', '- 둘\n  - 셋\n', '  - 하나\n  - 둘\n    - 셋|\n글'],
  ['|- [ ] 하나', '- [ ] 둘', '- [ ] 둘|\n- [ ] 하나'],
  ['|- [ ] 하나', '둘\n셋', '둘\n셋|\n- [ ] 하나'],
  ['- [x] |하나', '- 둘\n- 셋', '- 둘\n- 셋|\n- [x] 하나'],
  ['1. |하나', '1. 둘\n', '1. 둘\n1. |하나'],
  ['- |하나', '둘\n', '- 둘\n- |하나'],
  ['글|', code, `글\n${code}|`],
  ['글 |뒤', code, `글 \n${code}|\n뒤`],
  ['|뒤', `글\n${code}`, `글\n${code}|\n뒤`],
  ['- [ ] |', code, `- [ ] \n${code}|`],
  ['> 글|', code, '> 글\n> ```\n> a\n> ```|'],
  ['> |', '- 둘\n- 셋', '> - 둘\n> - 셋|'],
  ['|하나', '- 둘', '- 둘|\n하나'],
  ['|하나', '- [ ] ', '- [ ] |하나'],
  ['하|나', '- 둘\n- 셋', '하\n- 둘\n- 셋|\n나'],
  ['- [ ] 하 |나', '- 둘\n- 셋', '- [ ] 하 \n- 둘\n- 셋|\n- [ ] 나'],
  ['- [ ] 하 |나', '- 둘\n', '- [ ] 하 \n- 둘\n- [ ] |나'],
  ['**하나|**', '- 둘\n- 셋', '**하나**\n- 둘\n- 셋|'],
  ['> 가|나', '둘\n셋', '> 가둘\n> 셋|나'],
  ['> 가|', '> 둘\n> 셋', '> 가둘\n> 셋|'],
  ['> 가| 나', ' 둘', '> 가 둘| 나'],
  ['> 가 |', '>= 5', '> 가 >= 5|'],
  ['> |가', '둘\n\n셋\n', '> 둘\n>\n> 셋\n> |가'],
  ['글|', '| a |\n| - |', '글\n| a |\n| - ||'],
  ['> ```|\n> 가\n> ```', code, '> ```\n> a\n> ```|\n> ```\n> 가\n> ```'],
  ['글\n```|', code, `글\n${code}|`],
  ['```|\n가\n```\n글', code, `${code}|\n\`\`\`\n가\n\`\`\`\n글`],
  ['가|나', '둘\n셋', '가둘\n셋|나'],
  ['| ^ | 나 |', '하나\n\n  - 둘\n', '| 하나 - 둘^ | 나 |'],
  ['> | 가^ | 나 |', '하나\n둘', '> | 가하나 둘^ | 나 |'],
  ['| 가^ | 나 |\n끝', '| 다 | 라 |\n', '| 가 | 나 |\n| 다 | 라 |^\n끝'],
  ['| 가^ | 나 |\n끝', '| 다 |\n| 라 |', '| 가 | 나 |\n| 다 |\n| 라 |^\n끝'],
  ['| 가 |^', '하나\n둘', '| 가 |하나\n둘^'],
  ['- 하나\n|- 셋', '  - 둘\n', '- 하나\n  - 둘\n|- 셋'],
])('at the cursor in %j, a pasted %j makes %j', (text, pasted, expected) => {
  // In tables "|" is no cursor.
  const cursor = text.includes('^') ? '^' : '|';
  const anchor = text.indexOf(cursor);
  const state = EditorState.create({
    doc: text.replace(cursor, ''),
    selection: { anchor },
    extensions: [scrollMarkdown, keptMarks, pastedLines],
  });
  const paste = { ...state.replaceSelection(pasted), userEvent: 'input.paste' };
  const after = state.update(paste).state;
  const { head } = after.selection.main;
  expect(after.sliceDoc(0, head) + cursor + after.sliceDoc(head)).toBe(expected);
});

it.each([
  ['‹- 하나\n›글 말^\n끝', '글 말\n‹- 하나›\n끝'],
  ['글^말\n- 둘\n‹- 하나\n›', '글말\n‹- 하나›\n- 둘\n'],
  ['^글말\n‹- 하나\n›', '‹- 하나\n›글말\n'],
  ['‹- [ ] 하나\n›| 가^ |', '| 가 |\n‹- [ ] 하나›'],
  ['‹하나\n›| 가^ |', '| 가‹하나› |'],
  ['- [ ] 하^나 2027-01-05\n글‹\n말›', '- [ ] 하나 2027-01-05\n‹말›\n글'],
  ['- [ ] 하^나‹\n말›', '- [ ] 하나‹\n말›'],
  ['- [ ] 하^나\n글 ‹말\n끝›', '- [ ] 하나\n‹말\n끝›\n글 '],
  ['‹- [ ] 하나\n-› [ ] ^', ' [ ] \n‹- [ ] 하나\n-›'],
  ['‹- [ ] 하나›\n글^', '\n글\n‹- [ ] 하나›'],
  ['‹| 가 | 나 |›\n| 다^ | 라 |', '\n| 다 | 라 |\n‹| 가 | 나 |›'],
  ['‹하나\n›> 가^\n> 나', '> 가\n‹> 하나›\n> 나'],
  ['‹하나\n›> 가\n^> 나', '> 가\n‹> 하나\n›> 나'],
  ['‹하나\n›> 가^\n나', '> 가\n‹하나›\n나'],
])('lines that are dragged from %j to the cursor tear no other: %j', (text, expected) => {
  const plain = text.replace(/[‹›^]/g, '');
  const at = (sign: string) => text.slice(0, text.indexOf(sign)).replace(/[‹›^]/g, '').length;
  const [from, to, place] = [at('‹'), at('›'), at('^')];
  const state = EditorState.create({
    doc: plain,
    selection: { anchor: from, head: to },
    extensions: [scrollMarkdown, pastedLines],
  });
  const insert = plain.slice(from, to);
  const changes = state.changes([
    { from, to },
    { from: place, insert },
  ]);
  const selection = { anchor: changes.mapPos(place, -1), head: changes.mapPos(place, 1) };
  const after = state.update({ changes, selection, userEvent: 'move.drop' }).state;
  const { main } = after.selection;
  const parts = [after.sliceDoc(0, main.from), after.sliceDoc(main.from, main.to)];
  expect(`${parts.join('‹')}›${after.sliceDoc(main.to)}`).toBe(expected);
});
