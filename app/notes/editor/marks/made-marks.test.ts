import type { EditorState } from '@codemirror/state';
import { expect, it } from 'vitest';

import type { UiIconId } from '~/ui/icon-drawings';

import { formatGroups } from '../format-commands';
import { scrollMarkdown } from '../markdown';
import { openSelected, showCursor } from '../test-selected-text';
import { emptyMarks } from './empty-marks';
import { keptMarks } from './kept-marks';

function press(icon: UiIconId, before: EditorState): EditorState {
  let state = before;
  const action = formatGroups.flat().find((each) => each.icon === icon);
  action?.run({ state, dispatch: (tr) => (state = tr.state) });
  return state;
}

it.each<[UiIconId, string, string, string]>([
  ['italic', '가‹나다›라마', '다*라', '가*나바|*마'],
  ['italic', '가‹나다›라마', '가*나', '바|*다*라마'],
  ['bold', 'im‹port›ant', 'rt**a', 'im**po바|**nt'],
])('the %s of %j stay so when %j is written over', (icon, text, replaced, expected) => {
  const marked = press(icon, openSelected(text, [scrollMarkdown, keptMarks]));
  const from = marked.doc.toString().indexOf(replaced);
  const changes = { from, to: from + replaced.length, insert: '바' };
  const selection = { anchor: from + 1 };
  const { state } = marked.update({ changes, selection, userEvent: 'input.type' });
  expect(showCursor(state)).toBe(expected);
});

it('letters can be written on after marks that came and went behind a star', () => {
  let state = openSelected('사과*|', [scrollMarkdown, keptMarks, emptyMarks]);
  state = press('italic', press('bold', state));
  const written = state.update(state.replaceSelection('가'), { userEvent: 'input.type' }).state;
  expect(showCursor(written)).toBe('사과*가|');
});
