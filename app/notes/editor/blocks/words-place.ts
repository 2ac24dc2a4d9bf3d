import { EditorState, type Extension } from '@codemirror/state';

import { isRuleLine } from '~/grammar/lines';

import { contentStart, continuedSigns } from '../lists/list-items';
import { isInCode } from '../markdown';
import { placeBesideMark } from '../marks/mark-keys';
import { cursorPlace } from '../marks/selected-words';
import { codeStart, isAmidFence } from './code-lines';
import { isDropped, putText } from './put-text';

interface Place {
  readonly at: number;
  /** What comes behind the words there. */
  readonly behind: string;
}

/** Whether a place is before a rule, with a name or without, or amid its dashes. Between these, behind a blank, a name has its place. */
function isBeforeRule(state: EditorState, head: number): boolean {
  const { from, to, text } = state.doc.lineAt(head);
  const signs = /^[-\s]+/.exec(text)?.[0].trimEnd().length ?? 0;
  const isName = /^-{3,}[ \t]+$/.test(text.slice(0, head - from));
  return isRuleLine(text) && head < from + signs && !isName && !isInCode(state, to);
}

/** The line above for what is written amid the signs of a fence, or before a rule: they would be none any more. */
function lineAbove(state: EditorState, head: number, text: string): Place | null {
  const line = state.doc.lineAt(head);
  const at = line.from + contentStart(line.text);
  // More backticks make a longer fence, and more dashes a longer rule.
  const isTorn =
    (/[^\s`~]/.test(text) && isAmidFence(state, head)) ||
    (/^[^\s-]/.test(text) && isBeforeRule(state, head));
  if (!isTorn) return null;
  // Pasted lines may have got their line break already.
  const lineBreak = text.endsWith('\n') ? '' : state.lineBreak;
  return { at, behind: lineBreak + continuedSigns(state.sliceDoc(line.from, at)) };
}

/**
 * Words that are dropped on what is drawn for the signs of an item go to its words, and those on the name of a link beside it.
 * Amid the two stars of a mark, where the arrows lead as well, nothing but signs has its place.
 */
export const wordsPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = putText(tr);
  if (!put || put.from < put.to) return tr;
  let place: Place | null = null;
  if (isDropped(tr)) {
    const at = put.text.lines > 1 ? null : cursorPlace(state, put.from);
    if (at !== null && at !== put.from) place = { at, behind: '' };
  } else {
    place = lineAbove(state, put.from, put.text.toString());
    // Amid the signs before a line of code it would make these a part of it.
    const start = codeStart(state, state.doc.lineAt(put.from));
    if (put.text.lines === 1 && put.from < start) place ??= { at: start, behind: '' };
  }
  if (place === null) {
    const isSign = put.text.lines > 1 || /^[\p{P}\p{S}]/u.test(put.text.toString());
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
