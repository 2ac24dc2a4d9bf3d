import {
  ChangeSet,
  type EditorSelection,
  type EditorState,
  type Extension,
  type Text,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { looksLikeFence } from './blocks/code-lines';
import { isReplaceable, replaceSelection } from './replaced-selection';

/** Whether a key is the first letter for the input method. Once that composes, the browser counts on the page as it was. */
const beginsSyllable = (event: KeyboardEvent): boolean =>
  event.keyCode === 229 &&
  event.code.startsWith('Key') &&
  !(event.isComposing || event.ctrlKey || event.altKey || event.metaKey);

const syllable = '가';

/** All that a syllable which is written now would change, but for itself; null when that is nothing. */
export function beforeSyllable(state: EditorState): TransactionSpec | null {
  const written = state.update(state.replaceSelection(syllable), { userEvent: 'input.type' });
  const { newDoc, newSelection } = written;
  const syllables = newSelection.ranges.map(({ head: to }) => ({ from: to - syllable.length, to }));
  if (!syllables.every(({ from, to }) => newDoc.sliceString(from, to) === syllable)) return null;
  const taken = ChangeSet.of(syllables, newDoc.length);
  const changes = written.changes.compose(taken);
  const selection = newSelection.map(taken);
  if (changes.empty && selection.main.head === state.selection.main.head) return null;
  const isFence = (doc: Text, { main }: EditorSelection) =>
    looksLikeFence(doc.lineAt(main.head).text);
  if (isFence(taken.apply(newDoc), selection) && !isFence(state.doc, state.selection)) {
    // Two marks with nothing between them: these wait until the syllable is there.
    const { empty } = state.selection.main;
    return empty ? null : { ...state.replaceSelection(''), userEvent: 'delete.selection' };
  }
  // All filters have had their say.
  return { changes, selection, filter: false, scrollIntoView: true, userEvent: 'input.type' };
}

/**
 * An input method counts on the text as it is while it composes. What else is to change with its first letter changes right
 * before: the selection makes way, marks stand ready, and a fence keeps its line.
 */
export const beforeSyllables: Extension = EditorView.domEventObservers({
  keydown(event, view) {
    const { readOnly, selection } = view.state;
    const isReplaced = isReplaceable(view);
    if (!beginsSyllable(event) || readOnly || !(isReplaced || selection.main.empty)) return;
    const spec = beforeSyllable(view.state);
    if (spec && isReplaced) replaceSelection(view, '', spec);
    else if (spec) view.dispatch(spec);
  },
});
