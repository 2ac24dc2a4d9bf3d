import { EditorState, type Extension } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { contentStart, textStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { placeBesideMark } from '../marks/mark-keys';
import { cursorPlace } from '../marks/selected-words';
import { isDropped, putText } from './put-text';

/** Where words belong that are written before the signs of an item or a quote; null anywhere else. */
function wordsPlace(state: EditorState, head: number): number | null {
  // Only down and up leave a column to keep to. Who goes there otherwise may want a title above the list.
  if (state.selection.main.goalColumn === undefined) return null;
  const line = state.doc.lineAt(head);
  const start = line.from + contentStart(line.text);
  const isBefore = head < start && /^[\s>]*$/.test(state.sliceDoc(line.from, head));
  if (!isBefore || isBlank(state.sliceDoc(head, start))) return null;
  // Whoever writes before a heading wants a line above it.
  const isHeading = textStart(line) > start;
  return isHeading || isInCode(state, line.to) ? null : start;
}

/**
 * Down and up lead to the start of a line, before the box of a quest: a letter there would make plain text of it. It goes to the
 * line's words. So does what is dropped on what is drawn for such signs, and beside a link what is dropped on its name. Amid the
 * two stars of a mark, where the arrows lead as well, nothing but signs has its place.
 */
export const wordsPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const put = putText(tr);
  if (!put || put.from < put.to || put.text.lines > 1) return tr;
  // Signs may yet make something else of the line.
  const isWords = /^\p{L}/u.test(put.text.toString());
  let place: number | null = null;
  if (isDropped(tr)) place = cursorPlace(tr.startState, put.from);
  else if (isWords) place = wordsPlace(tr.startState, put.from);
  if (place === null || place === put.from) {
    const isSign = /^[\p{P}\p{S}]/u.test(put.text.toString());
    place = isSign ? null : placeBesideMark(tr.startState, put.from);
  }
  if (place === null) return tr;
  const changes = tr.newDoc.sliceString(put.start, put.end);
  const from = tr.changes.mapPos(place, 1);
  const { anchor, head } = tr.newSelection.main;
  const way = from - (from < put.start ? put.start : put.end);
  return [
    tr,
    {
      changes: [
        { from: put.start, to: put.end },
        { from, insert: changes },
      ],
      selection: { anchor: anchor + way, head: head + way },
      sequential: true,
    },
  ];
});
