import { syntaxTree } from '@codemirror/language';
import type { StateCommand } from '@codemirror/state';

import { isInCode } from './markdown';
import { type Marked, marksIn } from './read-marks';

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

/** Moves a cursor over the marks beside it, as far as `next` tells its place, and leaves the key to others. */
const passMarks =
  (next: (marked: Marked, place: number) => number | false): StateCommand =>
  ({ state, dispatch }) => {
    const { head, empty } = state.selection.main;
    const pass = (place: number): number => {
      const beside = marksIn(syntaxTree(state), state.doc, place, place);
      const passed = beside.map((each) => next(each, place)).find((at) => at !== false);
      return passed === undefined ? place : pass(passed);
    };
    const anchor = empty ? pass(head) : head;
    if (anchor !== head) dispatch(state.update({ selection: { anchor } }));
    return false;
  };

/** Lets Enter begin the next line outside of the marks beside the cursor, with the blank behind them gone. */
export const leaveMarks = passMarks(
  ({ from, start, end, to }, at) => (at === end && to) || (at === start && from),
);

/** Let the keys that take a whole word away reach it through its marks. */
export const passMarksBack = passMarks(
  ({ from, start, end, to }, at) => (at === to && end) || (at === start && from),
);
export const passMarksOn = passMarks(
  ({ from, start, end, to }, at) => (at === from && start) || (at === end && to),
);
