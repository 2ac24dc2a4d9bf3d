import { type ChangeSet, type EditorState, type Extension, Transaction } from '@codemirror/state';
import { EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

import { smallestChange } from '~/base/text-change';

import { afterComposing } from '../after-composing';
import { isReplaceable, replaceSelection } from '../replaced-selection';

/** The history joins it with what was composed before. */
const composed = 'input.type.compose';
const begun = `${composed}.start`;

/**
 * Input methods that announce no key find the selected words still there. The browser would write among their marks, which
 * the kit then draws anew, and with them the first letter is left behind. It counts on what is before the words, which stays.
 */
const selectionMakesWay: Extension = EditorView.domEventObservers({
  compositionstart(_, view) {
    if (!isReplaceable(view)) return;
    const spec = { ...view.state.replaceSelection(''), filter: false, userEvent: begun };
    replaceSelection(view, '', spec);
  },
});

/** What was composed since the input method was done last. */
const composition = ViewPlugin.define((view) => {
  let before: EditorState | null = null;
  let changes: ChangeSet | null = null;

  function add(tr: Transaction): void {
    if (!before || !changes) {
      if (tr.isUserEvent(begun)) [before, changes] = [tr.startState, tr.changes];
    } else if (tr.annotation(Transaction.addToHistory) === false) {
      // What others write meanwhile is theirs, as if it had been there before.
      const others = tr.changes.map(changes.invertedDesc);
      before = before.update({ changes: others, filter: false }).state;
      changes = changes.map(others);
    } else if (view.composing || tr.isUserEvent('input.type')) {
      changes = changes.compose(tr.changes);
    } else before = changes = null;
  }

  return {
    update({ transactions }: ViewUpdate) {
      for (const tr of transactions) if (tr.docChanged) add(tr);
    },
    settle() {
      const { state, composing } = view;
      if (composing || !before || !changes) return;
      if (changes.apply(before.doc).eq(state.doc)) {
        const { selection } = state;
        const atOnce = before.update({ changes, selection, userEvent: 'input.type' });
        if (!atOnce.newDoc.eq(state.doc)) {
          const owed = smallestChange(state.doc.toString(), atOnce.newDoc.toString());
          const spec = { changes: owed, selection: atOnce.newSelection, filter: false };
          view.dispatch({ ...spec, userEvent: composed });
        }
      }
      before = changes = null;
    },
  };
});

/**
 * An input method counts on the text as it is while it composes. What it wrote is looked at again when it is done, as if it
 * had been written at once.
 */
export const composedMarks: Extension = [
  selectionMakesWay,
  composition,
  afterComposing((view) => view.plugin(composition)?.settle()),
];
