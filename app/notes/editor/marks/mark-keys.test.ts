import type { StateCommand } from '@codemirror/state';
import { expect, it } from 'vitest';

import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { leaveMarks, passMarksBack, takeBlankBefore } from './mark-keys';

function press(command: StateCommand, text: string): string {
  let state = openSelected(text, scrollMarkdown);
  command({ state, dispatch: (tr) => (state = tr.state) });
  return showCursor(state);
}

it.each([
  ['==**가**==|', '==**가|**=='],
  ['[가](u)|', '[가|](u)'],
  ['가**|나**', '가|**나**'],
  ['**가**나|', '**가**나|'],
])('a word before the cursor of %j is taken away from %j', (text, expected) => {
  expect(press(passMarksBack, text)).toBe(expected);
});

it.each([
  ['**가 나** |', '**가 나**|'],
  ['**가**나 |', '**가**나 |'],
  ['2*3* |', '2*3* |'],
])('the blank before the cursor of %j goes with the word behind marks: %j', (text, expected) => {
  expect(press(takeBlankBefore, text)).toBe(expected);
});

it.each([
  ['- **하나|** 둘', '- **하나**| 둘'],
  ['- **|하나** 둘', '- |**하나** 둘'],
  ['==**하나|**==', '==**하나**==|'],
  ['**하나*|* 둘', '**하나**| 둘'],
  ['**하|나**', '**하|나**'],
  ['`하나`|**둘**', '`하나`|**둘**'],
])('Enter finds the cursor of %j at %j', (text, expected) => {
  expect(press(leaveMarks, text)).toBe(expected);
});
