import {
  type ChangeSet,
  EditorState,
  type Extension,
  StateField,
  Transaction,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { putText } from './put-text';

interface Cut {
  readonly text: string;
  /** Brings the text back as it was. */
  readonly back: ChangeSet;
  readonly end: number;
  readonly cursor: number;
}

/** The selected text as the clipboard gets it, with marks and fences to match. */
export const copiedText = (state: EditorState): string => {
  const { from, to } = state.selection.main;
  return state
    .facet(EditorView.clipboardOutputFilter)
    .reduce((text, filter) => filter(text, state), state.sliceDoc(from, to));
};

const lastCut = StateField.define<Cut | null>({
  create: () => null,
  update(cut, tr) {
    if (!tr.docChanged) return cut;
    const { startState: state } = tr;
    const { to, empty } = state.selection.main;
    if (!tr.isUserEvent('delete.cut') || empty || state.selection.ranges.length > 1) return null;
    const back = tr.changes.invert(state.doc);
    return { text: copiedText(state), back, end: to, cursor: tr.newSelection.main.head };
  },
});

/**
 * What was cut comes back as it was, with all that went or stayed because of it, when it is pasted right there; and what was copied
 * changes nothing where it still stands.
 */
const bringBack = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const { main } = state.selection;
  const pasted = tr.isUserEvent('input.paste') ? putText(tr)?.text.toString() : undefined;
  if (pasted === undefined) return tr;
  if (!main.empty) {
    return pasted === copiedText(state)
      ? { selection: { anchor: main.to }, scrollIntoView: true }
      : tr;
  }
  const cut = state.field(lastCut);
  if (pasted !== cut?.text || main.head !== cut.cursor) return tr;
  // No other filter has anything to add to what was there before.
  const annotations = Transaction.userEvent.of('restore');
  return { changes: cut.back, selection: { anchor: cut.end }, annotations, scrollIntoView: true };
});

export const returnedText: Extension = [lastCut, bringBack];
