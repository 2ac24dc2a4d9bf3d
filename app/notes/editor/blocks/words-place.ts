import { EditorState, type Extension } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { contentStart, continuedSigns, readItem, textStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { placeBesideMark } from '../marks/mark-keys';
import { cursorPlace } from '../marks/selected-words';
import { isFence } from './code-lines';
import { isDropped, putText } from './put-text';

interface Place {
  readonly at: number;
  /** What comes behind the words there. */
  readonly behind: string;
}

/** Where words belong that are written among the signs of an item or a quote; null anywhere else. */
function wordsPlace(state: EditorState, head: number): Place | null {
  // Only down and up leave a column to keep to. Who goes there otherwise may want a title above the list.
  if (state.selection.main.goalColumn === undefined) return null;
  const line = state.doc.lineAt(head);
  const start = line.from + contentStart(line.text);
  // Within a box a letter may tick the quest.
  const isInBox = /\[.?$/.test(state.sliceDoc(line.from, head));
  const isIndent = !readItem(line.text) && isBlank(state.sliceDoc(head, start));
  if (head >= start || isInBox || isIndent) return null;
  // Whoever writes before a heading wants a line above it.
  const isHeading = textStart(line) > start;
  return isHeading || isInCode(state, line.to) ? null : { at: start, behind: '' };
}

/** The line above a fence for what is written amid its signs: it would be none any more. */
function aboveFence(state: EditorState, head: number): Place | null {
  const line = state.doc.lineAt(head);
  const at = line.from + contentStart(line.text);
  const signs = /^[`~]*/.exec(state.sliceDoc(at, line.to))?.[0].length ?? 0;
  if (head <= at || head >= at + signs || !isFence(state, line)) return null;
  return { at, behind: state.lineBreak + continuedSigns(state.sliceDoc(line.from, at)) };
}

/**
 * Down and up lead to the start of a line, before the box of a quest: a letter there would make plain text of it. It goes to the
 * line's words. So does what is dropped on what is drawn for such signs, and beside a link what is dropped on its name. Amid the
 * two stars of a mark, where the arrows lead as well, nothing but signs has its place.
 */
export const wordsPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = putText(tr);
  if (!put || put.from < put.to) return tr;
  const text = put.text.toString();
  let place: Place | null = null;
  if (isDropped(tr)) {
    const at = put.text.lines > 1 ? null : cursorPlace(state, put.from);
    if (at !== null) place = { at, behind: '' };
  } else {
    // Signs may yet make something else of the line, and more backticks a longer fence.
    if (/[^\s`~]/.test(text)) place = aboveFence(state, put.from);
    if (put.text.lines === 1 && /^\p{L}/u.test(text)) place ??= wordsPlace(state, put.from);
  }
  if (place === null || place.at === put.from) {
    const isSign = put.text.lines > 1 || /^[\p{P}\p{S}]/u.test(text);
    const at = isSign ? null : placeBesideMark(state, put.from);
    place = at === null ? null : { at, behind: '' };
  }
  if (place === null) return tr;
  const insert = tr.newDoc.sliceString(put.start, put.end);
  const from = tr.changes.mapPos(place.at, 1);
  const { anchor, head } = tr.newSelection.main;
  const way = from - (from < put.start ? put.start : put.end);
  return [
    tr,
    {
      changes: [
        { from: put.start, to: put.end },
        { from, insert: insert + place.behind },
      ],
      selection: { anchor: anchor + way, head: head + way },
      sequential: true,
    },
  ];
});
