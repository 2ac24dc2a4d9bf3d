import { EditorState, type Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { isBlank } from '~/grammar/lines';

import { contentStart, isFence } from './fence-edges';
import { isInCode } from './markdown';
import { beginsSyllable } from './replaced-selection';
import { textStart } from './selected-words';

/** Where words belong that are written before the signs of an item or a quote; null anywhere else. */
function wordsPlace(state: EditorState): number | null {
  const { head, empty } = state.selection.main;
  const line = state.doc.lineAt(head);
  const start = line.from + contentStart(line.text);
  const isBefore = empty && head < start && /^[\s>]*$/.test(state.sliceDoc(line.from, head));
  if (!isBefore || isBlank(state.sliceDoc(head, start))) return null;
  // Whoever writes before a heading wants a line above it.
  const isHeading = textStart(line) > start;
  return isHeading || isInCode(state, line.to) || isFence(state, line) ? null : start;
}

const placeWords = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const isComposed = tr.isUserEvent('input.type.compose');
  if (isComposed || !(tr.isUserEvent('input.type') || tr.isUserEvent('input.paste'))) return tr;
  const { head } = state.selection.main;
  let written = '';
  tr.changes.iterChanges((from, _to, _from, _end, inserted) => {
    // Signs may yet make something else of the line.
    if (from === head && inserted.lines === 1) written = inserted.toString();
  });
  const place = /^\p{L}/u.test(written) ? wordsPlace(state) : null;
  if (place === null) return tr;
  return {
    changes: { from: place, insert: written },
    selection: { anchor: place + written.length },
    scrollIntoView: true,
    userEvent: tr.isUserEvent('input.paste') ? 'input.paste' : 'input.type',
  };
});

const placeSyllables = EditorView.domEventObservers({
  keydown(event, view) {
    const place = beginsSyllable(event) && !view.state.readOnly ? wordsPlace(view.state) : null;
    if (place !== null) view.dispatch({ selection: { anchor: place }, userEvent: 'select' });
  },
});

/**
 * Down and up lead to the start of a line, before the box of a quest: a letter there would make plain text of it. It goes to the
 * line's words.
 */
export const wordsPlaces: Extension = [placeWords, placeSyllables];
