import { EditorState, type Extension } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { contentStart, textStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { putText } from './put-text';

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
 * line's words.
 */
export const wordsPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const put = putText(tr);
  // Signs may yet make something else of the line.
  const isWords = put?.text.lines === 1 && /^\p{L}/u.test(put.text.toString());
  const place = put && isWords && put.from === put.to ? wordsPlace(tr.startState, put.from) : null;
  if (!put || place === null) return tr;
  const changes = tr.newDoc.sliceString(put.start, put.end);
  const from = tr.changes.mapPos(place, 1);
  const { anchor, head } = tr.newSelection.main;
  const way = from - put.end;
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
