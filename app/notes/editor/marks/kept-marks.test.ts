import { insertNewlineAndIndent } from '@codemirror/commands';
import type { EditorState } from '@codemirror/state';
import { type StateCommand } from '@codemirror/state';
import { expect, it } from 'vitest';

import { copiedText } from '../blocks/returned-text';
import { continueList, joinBelow } from '../lists/list-keys';
import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { copiedPairs } from './half-marks';
import { keptMarks } from './kept-marks';
import { leaveMarks } from './mark-keys';

const select = (text: string): EditorState =>
  openSelected(text, [scrollMarkdown, keptMarks, copiedPairs]);

function write(
  text: string,
  insert: string,
  userEvent = insert === '' ? 'delete.selection' : 'input.type',
): string {
  const state = select(text);
  return state.update(state.replaceSelection(insert), { userEvent }).newDoc.toString();
}

it.each<[string, string, string?]>([
  ['가 ‹**나 다›** 라', '가 마 라'],
  ['가 **‹나 다**› 라', '가 마 라'],
  ['가 ‹**나› 다** 라', '가 마 **다** 라'],
  ['가 *나 ‹==다 라==* 바› 사', '가 *나* 마 사'],
  ['가 *==나‹ 다== 라*› 사', '가 *==나마==* 사'],
  ['가 ‹나 *==다 ›라==* 사', '가 마*==라==* 사'],
  ['가 *==‹나== 다*› 사', '가 마 사'],
  ['가 *나 ==‹다==* 라›', '가 *나* 마'],
  ['가 [나 ‹다](u) 라›', '가 [나](u) 마'],
  ['‹가 [나› 다](u)', '마 [다](u)'],
  ['**가‹나** 다›', '**가마**'],
  ['가 [‹보기](https://a.kr) 나›', '가 마'],
  ['가 ‹[[다른 글›]]은', '가 마은'],
  ['‹[공›지] 글', '마지] 글'],
  ['가 **‹나›** 다', '가 **마** 다', '가  다'],
  ['가 ***‹나›*** 다', '가 ***마*** 다', '가  다'],
  ['**가 ‹나›** 다', '**가 마** 다', '**가**  다'],
  ['가 ==**‹나› 다**==', '가 ==**마 다**==', '가  ==**다**=='],
  ['**가‹나›**', '**가마**'],
  ['> **가\n> ‹나›**', '> **가\n> 마**', '> **가**\n> '],
  ['가 [‹나›](u) 다', '가 [마](u) 다'],
  ['[가](h‹tt›p)', '[가](h마p)'],
  ['가 **‹나*›* 다', '가 마 다'],
  // Who takes signs away sees them; a word in their place is no other sign.
  ['가 ‹**›나 다**', '가 마**나 다**', '가 나 다**'],
  ['가 **~~나 다‹~~**›', '가 **~~나 다~~마**', '가 **~~나 다'],
  ['‹[보기]›(https://a.kr)', '마(https://a.kr)'],
  ['‹[›보기](u)', '마[보기](u)', '보기](u)'],
  ['[보기‹](u)› 나', '[보기](u)마 나', '[보기 나'],
  ['**가**‹ ›**나**', '**가**마**나**', '**가나**'],
  ['`가‹나` ``다›라``', '``가마라``'],
  ['[[가]]‹ ›[[나]]', '[[가]]마[[나]]'],
  // Right beside a letter the grammar reads no underscores.
  ['__가__|', '**가**마', '__가__'],
  ['http://a.kr/_가_|', 'http://a.kr/_가_마'],
  // Operators aren't marks.
  ['2*‹3›*4', '2*마*4'],
  ['가로*세‹로*높›이', '가로*세마이'],
  ['int *p‹ = a*b›;', 'int *p마;'],
  ['if a==b‹ and c==d›:', 'if a==b마:'],
  ['a/**/b 와 ‹c/**/d›', 'a/**/b 와 마'],
  ['a/*‹/›*.ts', 'a/*마*.ts'],
  ['*.md‹ a/*›', '*.md마'],
])('written over, %j becomes %j', (text, expected, emptied = expected.replace('마', '')) => {
  expect(write(text, '마')).toBe(expected);
  expect(write(text, '')).toBe(emptied);
});

it.each([
  ['a blank', ' ', 'input.type', '가   다'],
  ['a new line', '\n', 'input', '가 \n 다'],
  ['nothing, as they are dragged away,', '', 'move.drop', '가  다'],
])('where %s comes in the place of bold words, it leaves %j', (_what, insert, event, expected) => {
  expect(write('가 **‹나›** 다', insert, event)).toBe(expected);
});

it.each([
  ['가 **나‹** 다›라', '가 **나**|라'],
  ['가 **나‹다** ›라', '가 **나|**라'],
  ['나‹다 **라›마**', '나|**마**'],
  ['**‹나›다**', '**|다**'],
])('the cursor goes on as the first words that went: %j leaves %j', (text, expected) => {
  const state = select(text);
  const after = state.update(state.replaceSelection(''), { userEvent: 'delete' });
  expect(showCursor(after.state)).toBe(expected);
});

it.each([
  ['**`가|다`**', '**나**', '**`가**나**다`**'],
  ['[[가|다]]', '**나**', '[[가**나**다]]'],
  ['`가|다`', '`나` 나', '`가나` 나`다`'],
  ['`가|` 다', '*나*', '`가*나*` 다'],
  ['가|', '` 나 `', '가` 나 `'],
  ['가|', '_나_', '가*나*'],
  ['함수|', '__init__', '함수__init__'],
  // A backslash makes text of them.
  ['|_나_', '\\', '\\_나_'],
  ['**회의 @민수**|', ' 나', '**회의 @민수** 나'],
  ['**가|나**', '==다== ~~라~~', '**가==다== ~~라~~나**'],
  ['**가|나**', '다 **라**', '**가**다 **라나**'],
  ['**가|나**', '다\n라', '**가**다\n라**나**'],
  ['[|가](u)', '나\n#다', '나\n#다[가](u)'],
])('in %j, %j is pasted as %j', (text, pasted, expected) => {
  expect(write(text, pasted, 'input.paste')).toBe(expected);
});

/** Presses Backspace, or Delete, so many times. */
function erase(text: string, times: number, isForward = false): string {
  let state = select(text);
  for (let time = 0; time < times; time++) {
    const { head } = state.selection.main;
    const changes = isForward ? { from: head, to: head + 1 } : { from: head - 1, to: head };
    state = state.update({ changes, userEvent: 'delete' }).state;
  }
  return showCursor(state);
}

it.each([
  // Signs go one by one, and none with them that stands elsewhere.
  ['가 **나**|', 1, '가 **나*|'],
  ['가 **나**|', 4, '가 *|'],
  ['2*3*4|', 3, '2*|'],
  // Words that have a blank between them stay in their marks, whatever goes.
  ['**가나 다|** 라', 2, '**가나|** 라'],
  ['**가나 다|** 라', 3, '**가|** 라'],
  ['가 **나|** 다', 2, '가| 다'],
  ['_가_ |나', 1, '*가*|나'],
  ['#가 |**나**', 1, '#가|**나**'],
])('Backspace in %j, pressed %i times, leaves %j', (text, times, expected) => {
  expect(erase(text, times)).toBe(expected);
});

it('Delete stays among marked words behind a blank', () => {
  expect(erase('가 **|나 다라** 마', 3, true)).toBe('가 **|라** 마');
});

it.each([
  ['5 |개, 가격*', '* 3', '5 * 3|개, 가격*'],
  ['|', '_회의_기록', '_회의_기록|'],
  ['**가|** 나', ' *다* ', '**가** *다* | 나'],
  ['*가|*는', ' * 다', '*가* * 다|는'],
])('in %j, the signs among what is typed as %j leave the others: %j', (text, typed, expected) => {
  let state = select(text);
  for (const sign of typed) {
    state = state.update(state.replaceSelection(sign), { userEvent: 'input.type' }).state;
  }
  expect(showCursor(state)).toBe(expected);
});

it('words that are dropped right beside their marks stay', () => {
  const state = select('가 **‹나›** 다');
  const changes = [
    { from: 4, to: 5 },
    { from: 2, insert: '나' },
  ];
  const { newDoc } = state.update({ changes, userEvent: 'move.drop' });
  expect(newDoc.toString()).toBe('가 나 다');
});

const press = (text: string, ...commands: readonly StateCommand[]): string => {
  let state = select(text);
  commands.some((run) => run({ state, dispatch: (tr) => (state = tr.state) }));
  return showCursor(state);
};

it.each([
  ['- **가|나**', '- **가**\n- |**나**'],
  ['**가| 나**', '**가**\n|**나**'],
  ['**가|** 나', '**가**\n|나'],
  ['- **가 |**', '- **가**\n- |'],
  ['- **|**', '- \n- |'],
  ['- [가|나](u)', '- [가](u)\n- |[나](u)'],
  ['- [[가|나]] 다', '- 가\n- |나 다'],
  ['가 ‹**나› 다** 라', '가 \n|**다** 라'],
  // What ends italics looks like an item's marker.
  ['- [ ] 가 *‹나›* 다', '- [ ] 가 \n- [ ] | 다'],
  // A date or a tag that a mark touches would be none.
  ['- [ ] **가 %1-3| 나**', '- [ ] **가** %1-3\n- [ ] |**나**'],
  ['- [ ] ==가| #집 나==', '- [ ] ==가==\n- [ ] |#집 ==나=='],
])('Enter makes %j into %j', (text, expected) => {
  expect(press(text, leaveMarks, continueList, insertNewlineAndIndent)).toBe(expected);
});

it.each([
  ['- **가**|\n- **나**', '- **가|나**'],
  ['- ==**가**==|\n- **나** 다', '- **==가==|나** 다'],
  ['- [가](u)|\n- [나](u)', '- [가|나](u)'],
  ['- **가**|\n- 나', '- **가**|나'],
])('the lines of %j are joined to %j', (text, expected) => {
  expect(press(text, joinBelow)).toBe(expected);
});

/** Takes the selection away, and puts something in its place then; without words what was cut. */
function replace(text: string, words?: string): string {
  const state = select(text);
  const left = state.update(state.replaceSelection(''), { userEvent: 'delete.cut' }).state;
  const userEvent = words === undefined ? 'input.paste' : 'input.type';
  return showCursor(
    left.update(left.replaceSelection(words ?? copiedText(state)), { userEvent }).state,
  );
}

it.each([
  '**가‹나** 다›',
  '가 **‹나›** 다',
  '**가‹나** 다 **라›마**',
  '- **가 ‹나**\n- 다 **라› 마**',
  '**가 ‹==나== 다› 라**',
])('what is cut from %j comes back as it was', (text) => {
  expect(replace(text).replace('|', '')).toBe(text.replace(/[‹›]/g, ''));
});

it.each([
  ['가 **‹나›** 다', '가 **마|** 다'],
  ['**가 ‹나›**', '**가 마|**'],
  ['**‹가› 나**', '**마| 나**'],
  ['가 ‹**나**› 다', '가 마| 다'],
])('what is written after the words selected in %j went leaves %j', (text, expected) => {
  expect(replace(text, '마')).toBe(expected);
});
