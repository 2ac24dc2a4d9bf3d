import type { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { copiedText } from '../blocks/returned-text';
import { scrollMarkdown } from '../markdown';
import { openSelected } from '../test-selected-text';
import { copiedPairs, withBothMarks } from './half-marks';

/** A text in which "‹" and "›" hold the selection. */
const select = (text: string): EditorState => openSelected(text, [scrollMarkdown, copiedPairs]);

it.each([
  ['가 ‹**나 다›** 라', '**나 다**'],
  ['가 [‹보기](https://a.kr) 나›', '[보기](https://a.kr) 나'],
  ['가 ‹**나› 다** 라', undefined],
  ['가 **‹나›** 다', undefined],
  ['가 ‹**나*›* 다', '**나**'],
  ['가 **나*‹* 다›', ' 다'],
])('of the words selected in %j both marks are in %j', (text, expected) => {
  const state = select(text);
  const whole = withBothMarks(state);
  expect(whole && state.sliceDoc(whole.anchor, whole.head)).toBe(expected);
});

it.each([
  ['가 **나 ‹다** 라›', '**다** 라'],
  ['‹가 ==**나 ›다**==', '가 ==**나**== '],
  ['가 ==**나 ‹다**== 라›', '==**다**== 라'],
  ['가 **‹나›** 다', '나'],
  ['- [ ] ‹가 **나 %1-3 ›다**', '가 **나** %1-3 '],
  ['***가‹*** 나 **›다**', ' 나 '],
  ['가 **나*‹* 다 *›*라**', ' 다 '],
  ['가 ‹**›나** 다', '**'],
])('of the words selected in %j, %j is copied', (text, expected) => {
  expect(copiedText(select(text))).toBe(expected);
});
