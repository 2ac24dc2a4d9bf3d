import type { Text, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

export interface PutText {
  readonly text: Text;
  /** What it replaces, in the text before. */
  readonly from: number;
  readonly to: number;
  /** Where it stands now. */
  readonly start: number;
  readonly end: number;
}

export const isDropped = (tr: Transaction): boolean =>
  tr.isUserEvent('input.drop') || tr.isUserEvent('move.drop');

/** Whether an input method writes, which counts on the text as it is. What it wrote is looked at when it is done. */
const isComposed = (tr: Transaction): boolean => tr.isUserEvent('input.type.compose');

/** What the user types, pastes or drops; null for any other change. */
export function putText(tr: Transaction): PutText | null {
  const isPut = tr.isUserEvent('input.type') || tr.isUserEvent('input.paste') || isDropped(tr);
  if (!isPut || isComposed(tr) || tr.startState.selection.ranges.length > 1) return null;
  const { main } = tr.startState.selection;
  let put: PutText | null = null;
  tr.changes.iterChanges((from, to, start, end, text) => {
    // Others may have left something where the dragged text was.
    const isLeft = put && tr.isUserEvent('move.drop') && from <= main.from && to >= main.to;
    if (text.length > 0 && !isLeft) put = { text, from, to, start, end };
  });
  return put;
}

/** Whether the user writes, deletes, pastes or drops something. */
export const isEdit = (tr: Transaction): boolean =>
  !isComposed(tr) && ['input', 'delete', 'move.drop'].some((event) => tr.isUserEvent(event));

/** What takes the place of the selected text, be it nothing; null for any other change. */
export function putOverSelection(tr: Transaction): PutText | null {
  const { main } = tr.startState.selection;
  if (main.empty || !isEdit(tr)) return null;
  let put: PutText | null = null;
  tr.changes.iterChanges((from, to, start, end, text) => {
    // Whole lines may go, although just a part of them was selected.
    const isOver = from <= main.from && isBlank(tr.startState.sliceDoc(to, main.to));
    if (isOver) put = { text, from, to, start, end };
  });
  return put;
}
