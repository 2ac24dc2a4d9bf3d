import { syntaxTree } from '@codemirror/language';
import type { EditorState, StateCommand } from '@codemirror/state';

import { isInCode } from './markdown';

const textMark = /^(?:Emphasis|Strikethrough|Highlight|Code)Mark$/;

/** The place outside of the marks that end, or begin, right at one side of this one. */
function outsideMarks(state: EditorState, place: number, side: 1 | -1): number {
  const { name, from, to, parent } = syntaxTree(state).resolveInner(place, side);
  if (!parent || !textMark.test(name)) return place;
  const isOuter = side === 1 ? to === parent.to : from === parent.from;
  return isOuter ? outsideMarks(state, side === 1 ? to : from, side) : place;
}

/** Backspace between two marks that hold no words yet takes both away. */
export const removeEmptyMarks: StateCommand = ({ state, dispatch }) => {
  const { head, empty } = state.selection.main;
  const { from, to } = state.doc.lineAt(head);
  const [mark = ''] = /(?:\*{1,3}|~~|==|`)$/.exec(state.sliceDoc(from, head)) ?? [];
  const isPair = mark !== '' && state.sliceDoc(head, to).startsWith(mark);
  const isRead = syntaxTree(state).resolveInner(head, -1).name.endsWith('Mark');
  if (state.readOnly || !empty || !isPair || isRead || isInCode(state, head)) return false;
  const changes = { from: head - mark.length, to: head + mark.length };
  dispatch(state.update({ changes, scrollIntoView: true, userEvent: 'delete.backward' }));
  return true;
};

/** Lets Enter begin the next line outside of the marks beside the cursor: alone in a line they would mark nothing. */
export const leaveMarks: StateCommand = (target) => {
  const { state, dispatch } = target;
  const { head, empty } = state.selection.main;
  if (!empty || removeEmptyMarks(target)) return false;
  const behind = outsideMarks(state, head, 1);
  const anchor = behind === head ? outsideMarks(state, head, -1) : behind;
  if (anchor !== head) dispatch(state.update({ selection: { anchor } }));
  return false;
};
