import { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import { leaveMarks } from './mark-keys';
import { scrollMarkdown } from './markdown';

it.each([
  ['- **하나|** 둘', '- **하나**| 둘'],
  ['- **|하나** 둘', '- |**하나** 둘'],
  ['==**하나|**==', '==**하나**==|'],
  ['**하나*|* 둘', '**하나**| 둘'],
  ['하나 **|** 둘', '하나 | 둘'],
  ['**하|나**', '**하|나**'],
  ['`하나`|**둘**', '`하나`|**둘**'],
])('Enter finds the cursor of %j at %j', (text, expected) => {
  let state = EditorState.create({
    doc: text.replace('|', ''),
    selection: { anchor: text.indexOf('|') },
    extensions: scrollMarkdown,
  });
  expect(leaveMarks({ state, dispatch: (tr) => (state = tr.state) })).toBe(false);
  const { head } = state.selection.main;
  expect(`${state.sliceDoc(0, head)}|${state.sliceDoc(head)}`).toBe(expected);
});
