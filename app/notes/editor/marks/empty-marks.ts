import { syntaxTree } from '@codemirror/language';
import {
  type EditorSelection,
  EditorState,
  type Extension,
  type StateCommand,
  StateField,
  type Text,
  Transaction,
} from '@codemirror/state';

import { isInCode } from '../markdown';
import { isMarks } from './read-marks';

/** Marks around a cursor that hold no words yet. */
interface Pair {
  readonly from: number;
  readonly to: number;
}

function pairAt(doc: Text, { main: { head, empty } }: EditorSelection): Pair | null {
  const { from, text } = doc.lineAt(head);
  const isPair = (size: number) => {
    const [before, after] = [text.at(head - from - size), text[head - from + size - 1]];
    return head - size >= from && before === after && /[*~=`]/.test(before ?? '');
  };
  let size = 0;
  while (empty && isPair(size + 1)) size++;
  // One "~" or "=" marks nothing: between those of "네~~!" just one goes.
  const least = /[~=]/.test(text.charAt(head - from)) ? 2 : 1;
  return size >= least ? { from: head - size, to: head + size } : null;
}

/** The marks that a press of the format bar or its keys put around the cursor. */
const awaitedPair = StateField.define<Pair | null>({
  create: () => null,
  update(before, tr) {
    if (!before && !tr.isUserEvent('input.format')) return null;
    const { head, empty } = tr.newSelection.main;
    let pair = before && {
      from: tr.changes.mapPos(before.from, 1),
      to: tr.changes.mapPos(before.to, -1),
    };
    tr.changes.iterChanges((_from, _to, start, end) => {
      const size = Math.min(head - start, end - head);
      const [from, to] = [head - size, head + size];
      const isAround = empty && size > 0 && tr.isUserEvent('input.format');
      // A second mark stands within the first.
      if (isAround && (!pair || pair.from > from || pair.to < to)) pair = { from, to };
    });
    return pair && pair.from < pair.to && isMarks(tr.newDoc.sliceString(pair.from, pair.to))
      ? pair
      : null;
  },
});

/** The marks around a place that wait there for a word. */
export function emptyMarksAt(state: EditorState, at: number): Pair | null {
  const pair = state.field(awaitedPair, false);
  return pair && pair.from < at && pair.to > at ? pair : null;
}

/**
 * Takes them away when the cursor leaves its place between them without a word: they would stand there as signs. Undoing knows
 * nothing of them.
 */
const leftPair = EditorState.transactionFilter.of((tr) => {
  const pair = tr.startState.field(awaitedPair);
  const { head } = tr.newSelection.main;
  if (!pair || !tr.selection || tr.docChanged || head - pair.from === pair.to - head) return tr;
  return [tr, { changes: pair, annotations: Transaction.addToHistory.of(false) }];
});

/** Backspace between two marks that hold no words yet takes both away. */
export const removeEmptyMarks: StateCommand = ({ state, dispatch }) => {
  const { head } = state.selection.main;
  const pair = pairAt(state.doc, state.selection);
  const isRead = syntaxTree(state).resolveInner(head, -1).name.endsWith('Mark');
  if (state.readOnly || !pair || isRead || isInCode(state, head)) return false;
  dispatch(state.update({ changes: pair, scrollIntoView: true, userEvent: 'delete.backward' }));
  return true;
};

export const emptyMarks: Extension = [awaitedPair, leftPair];
