import { syntaxTree } from '@codemirror/language';
import type { StateCommand } from '@codemirror/state';

import { type Marked, marksIn } from './read-marks';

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
  ({ from, start, end, to }, at) =>
    (at >= end && at < to && to) || (at > from && at <= start && from),
);

/** Let the keys that take a whole word away reach it through its marks. */
export const passMarksBack = passMarks(
  ({ from, start, end, to }, at) => (at === to && end) || (at === start && from),
);
export const passMarksOn = passMarks(
  ({ from, start, end, to }, at) => (at === from && start) || (at === end && to),
);
