import {
  type ChangeSet,
  EditorState,
  type Extension,
  StateField,
  Transaction,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';

interface Cut {
  /** What the clipboard got, which may have marks and fences to match. */
  readonly text: string;
  /** Brings the text back as it was. */
  readonly back: ChangeSet;
  readonly end: number;
  readonly cursor: number;
}

const lastCut = StateField.define<Cut | null>({
  create: () => null,
  update(cut, tr) {
    if (!tr.docChanged) return cut;
    const { startState: state } = tr;
    const { from, to, empty } = state.selection.main;
    if (!tr.isUserEvent('delete.cut') || empty || state.selection.ranges.length > 1) return null;
    const text = state
      .facet(EditorView.clipboardOutputFilter)
      .reduce((copied, filter) => filter(copied, state), state.sliceDoc(from, to));
    const back = tr.changes.invert(state.doc);
    return { text, back, end: to, cursor: tr.newSelection.main.head };
  },
});

/** What was cut comes back as it was, with all that went or stayed because of it, when it is pasted right there. */
const bringBack = EditorState.transactionFilter.of((tr) => {
  const cut = tr.isUserEvent('input.paste') ? tr.startState.field(lastCut) : null;
  const { main } = tr.startState.selection;
  if (!cut || !main.empty || main.head !== cut.cursor) return tr;
  let pasted = '';
  tr.changes.iterChanges((_from, _to, _start, _end, inserted) => {
    pasted += inserted.toString();
  });
  if (pasted !== cut.text) return tr;
  // No other filter has anything to add to what was there before.
  const annotations = Transaction.userEvent.of('restore');
  return { changes: cut.back, selection: { anchor: cut.end }, annotations, scrollIntoView: true };
});

export const returnedCut: Extension = [lastCut, bringBack];
