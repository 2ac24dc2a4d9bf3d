import type { ChangeSet, EditorState, Extension } from '@codemirror/state';
import { EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';

import { smallestChange } from '~/base/text-change';

import { isReplaceable, replaceSelection } from '../replaced-selection';
import { awaitsWords } from './waiting-marks';

/** The history joins it with what was composed before. */
const composed = 'input.type.compose';

/** Whether what is composed there takes words away, or marks wait for it. */
const isOwed = (state: EditorState): boolean => !state.selection.main.empty || awaitsWords(state);

/**
 * Input methods that announce no key find the selected words still there. The browser would write among their marks, which
 * the kit then draws anew, and with them the first letter is left behind. It counts on what is before the words, which stays.
 */
const selectionMakesWay: Extension = EditorView.domEventObservers({
  compositionstart(_, view) {
    if (!isReplaceable(view)) return;
    const userEvent = `${composed}.start`;
    replaceSelection(view, '', { ...view.state.replaceSelection(''), filter: false, userEvent });
  },
});

/**
 * An input method counts on the text as it is while it composes. What it wrote in the place of a selection, or where marks
 * wait for words, is looked at again when it is done, as if it had been written at once.
 */
const settledMarks: Extension = ViewPlugin.define((view) => {
  let before: EditorState | null = null;
  let changes: ChangeSet | null = null;
  let listening = new AbortController();

  function settle(): void {
    const { state, composing } = view;
    if (composing || !before || !changes) return;
    const atOnce = before.update({ changes, selection: state.selection, userEvent: 'input.type' });
    before = changes = null;
    listening.abort();
    const { newDoc, newSelection: selection } = atOnce;
    if (newDoc.eq(state.doc)) return;
    const pairs = smallestChange(state.doc.toString(), newDoc.toString());
    view.dispatch({ changes: pairs, selection, userEvent: composed });
  }

  function listen(): void {
    listening = new AbortController();
    // Where phones have this, it hears of the input method in place of the page.
    const context: unknown = Reflect.get(view.contentDOM, 'editContext');
    const target = context instanceof EventTarget ? context : view.contentDOM;
    // The kit reads the last syllable from the page after this.
    const end = () => void setTimeout(settle);
    target.addEventListener('compositionend', end, { signal: listening.signal });
  }

  return {
    update({ transactions }: ViewUpdate) {
      for (const tr of transactions) {
        if (changes) changes = changes.compose(tr.changes);
        else if (tr.isUserEvent(composed) && isOwed(tr.startState)) {
          [before, changes] = [tr.startState, tr.changes];
          listen();
        }
      }
    },
    destroy: () => listening.abort(),
  };
});

export const composedMarks: Extension = [selectionMakesWay, settledMarks];
