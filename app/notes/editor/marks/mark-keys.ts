import type { EditorState, StateCommand } from '@codemirror/state';

import { emptyMarksAt } from './empty-marks';
import { type Marked, marksIn } from './read-marks';

/** Moves a cursor over the marks beside it, as far as `next` tells its place, and leaves the key to others. */
const passMarks =
  (next: (marked: Marked, place: number) => number | false): StateCommand =>
  ({ state, dispatch }) => {
    const { head, empty } = state.selection.main;
    const pass = (place: number): number => {
      const beside = marksIn(state, place, place);
      const passed = beside.map((each) => next(each, place)).find((at) => at !== false);
      return passed === undefined ? place : pass(passed);
    };
    const anchor = empty ? pass(head) : head;
    if (anchor !== head) dispatch(state.update({ selection: { anchor } }));
    return false;
  };

const passMarksOut = passMarks(
  ({ from, start, end, to }, at) =>
    (at >= end && at < to && to) || (at > from && at <= start && from),
);

/** Lets Enter begin the next line outside of the marks beside the cursor, with the blank behind them gone. */
export const leaveMarks: StateCommand = ({ state, dispatch }) => {
  const pair = emptyMarksAt(state, state.selection.main.head);
  if (!pair) return passMarksOut({ state, dispatch });
  // Those that still wait for a word go.
  const left = state.update({ selection: { anchor: pair.to } });
  dispatch(left);
  return passMarksOut({ state: left.state, dispatch });
};

/** Where a place amid the signs of one mark leads out of them; null anywhere else. */
export function placeBesideMark(state: EditorState, at: number): number | null {
  const [outer, before = '', behind, further] = [-2, -1, 0, 1].map((way) =>
    state.sliceDoc(Math.max(0, at + way), Math.max(0, at + way + 1)),
  );
  // Among more of them each may have a meaning of its own, as behind the first sign in "**3*4**" before its second number comes.
  const isAmid =
    /[*~=_`]/.test(before) && before === behind && outer !== before && further !== behind;
  if (!isAmid || emptyMarksAt(state, at)) return null;
  const mark = marksIn(state, at, at).find(
    ({ from, start, end, to }) => (at > from && at < start) || (at > end && at < to),
  );
  return mark ? (at < mark.start ? mark.from : mark.to) : null;
}

/** The keys that take a whole word away take the blank with it that parts it from the cursor; marks hide that from the kit. */
const takeBlank =
  (step: -1 | 1): StateCommand =>
  ({ state, dispatch }) => {
    const { head, empty } = state.selection.main;
    const place = head + step;
    const changes = { from: Math.min(head, place), to: Math.max(head, place) };
    if (state.readOnly || !empty || state.sliceDoc(changes.from, changes.to) !== ' ') return false;
    const beside = marksIn(state, place, place);
    const isParted = beside.some(({ from, to }) => place === (step < 0 ? to : from));
    const userEvent = step < 0 ? 'delete.backward' : 'delete.forward';
    if (isParted) dispatch(state.update({ changes, userEvent }));
    return false;
  };
export const takeBlankBefore = takeBlank(-1);
export const takeBlankBehind = takeBlank(1);

/** Let the keys that take a whole word away reach it through its marks. */
export const passMarksBack = passMarks(
  ({ from, start, end, to }, at) => (at === to && end) || (at === start && from),
);
export const passMarksOn = passMarks(
  ({ from, start, end, to }, at) => (at === from && start) || (at === end && to),
);
