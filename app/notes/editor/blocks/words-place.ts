import {
  EditorSelection,
  EditorState,
  type Extension,
  Prec,
  type StateCommand,
} from '@codemirror/state';
import { keymap } from '@codemirror/view';

import { isBlank, isRuleLine } from '~/grammar/lines';

import { contentStart, continuedSigns, joinedStart, textStart } from '../lists/list-items';
import { codeAt, isInCode } from '../markdown';
import { placeBesideMark } from '../marks/mark-keys';
import { cursorPlace } from '../marks/selected-words';
import { isFence } from './code-lines';
import { isDropped, putText } from './put-text';

/** Whether a place is amid the backticks of a fence. Alone it may be signs that are just being written. */
function isAmidFence(state: EditorState, head: number): boolean {
  const line = state.doc.lineAt(head);
  const [before, behind] = [state.sliceDoc(line.from, head), state.sliceDoc(head, line.to)];
  const isAmid = /[`~]$/.test(before) && /^[`~]/.test(behind) && isFence(state, line);
  return isAmid && codeAt(state, line.to)?.getChildren('CodeMark').length === 2;
}

/** Where the words of a line begin, or the fence in it, when a place is among the signs before; else that place. */
function besideSigns(state: EditorState, head: number): number {
  const line = state.doc.lineAt(head);
  if (isAmidFence(state, head)) return line.from + contentStart(line.text);
  const words = line.from + joinedStart(line.text);
  const isAmong = head < words && !isBlank(state.sliceDoc(line.from, words));
  return isAmong && !isInCode(state, line.to) ? words : head;
}

/** Whether a line begins at a place, or its words, to which Home leads. */
function isAtStart(state: EditorState, place: number): boolean {
  const { from } = state.doc.lineAt(place);
  return isBlank(state.sliceDoc(from, place)) || place === besideSigns(state, from);
}

/**
 * From the start of a line, or of its words, down and up lead to that of the next. The signs that show beside the cursor push
 * it aside: in that column it would be behind other words.
 */
const keepToStart: StateCommand = ({ state, dispatch }) => {
  const { main, ranges } = state.selection;
  const line = state.doc.lineAt(main.head);
  const isAtWords = main.head === textStart(line) && !isInCode(state, line.to);
  const isFresh = main.empty && main.goalColumn === undefined && ranges.length === 1;
  if (!isFresh || !(isAtWords || main.head === line.from)) return false;
  const selection = EditorSelection.create([EditorSelection.cursor(main.head, 0, undefined, 0)]);
  dispatch(state.update({ selection, filter: false }));
  return false;
};

/**
 * Down and up keep to a column, which may lie among the signs of the next line: whatever the user did there would make plain text
 * of it. Whole lines are selected from start to start.
 */
const wordsColumn = EditorState.transactionFilter.of((tr) => {
  const { main, ranges } = tr.newSelection;
  // Only down and up leave a column to keep to, and the key that deletes a line.
  if (!tr.selection || main.goalColumn === undefined || ranges.length > 1) return tr;
  if (tr.docChanged && !tr.isUserEvent('delete.line')) return tr;
  const state = tr.docChanged ? tr.state : tr.startState;
  const select = (anchor: number, head: number) => {
    const range = EditorSelection.range(anchor, head, main.goalColumn);
    return [tr, { selection: EditorSelection.create([range]), sequential: true }];
  };
  const startOf = (place: number) => state.doc.lineAt(place).from;
  const from = startOf(main.head);
  const last = state.selection.main.head;
  const isFromStart = [main.anchor, last].every((place) => isAtStart(state, place));
  if (!main.empty && isFromStart && startOf(last) !== from) {
    const start = startOf(main.anchor);
    const words = besideSigns(state, from);
    return from === start ? select(words, words) : select(start, from);
  }
  if (!main.empty && main.head === from) return tr;
  const words = besideSigns(state, main.head);
  const isAmong = words !== main.head;
  const isWhole = !main.empty && startOf(main.anchor) === main.anchor;
  const isStart = isWhole ? words === besideSigns(state, from) : isAmong && main.anchor < main.head;
  if (!isAmong && !isStart) return tr;
  const head = isStart ? from : words;
  return select(main.empty ? head : main.anchor, head);
});

interface Place {
  readonly at: number;
  /** What comes behind the words there. */
  readonly behind: string;
}

/** Whether a place is before a rule, with a name or without, or amid its dashes. */
function isBeforeRule(state: EditorState, head: number): boolean {
  const { from, to, text } = state.doc.lineAt(head);
  const signs = /^[-\s]+/.exec(text)?.[0].trimEnd().length ?? 0;
  return isRuleLine(text) && head < from + signs && !isInCode(state, to);
}

/** The line above for what is written amid the signs of a fence, or before a rule: they would be none any more. */
function lineAbove(state: EditorState, head: number, text: string): Place | null {
  const line = state.doc.lineAt(head);
  const at = line.from + contentStart(line.text);
  // More backticks make a longer fence, and more dashes a longer rule.
  const isTorn =
    (/[^\s`~]/.test(text) && isAmidFence(state, head)) ||
    (/^[\p{L}\p{N}]/u.test(text) && isBeforeRule(state, head));
  if (!isTorn) return null;
  // Pasted lines may have got their line break already.
  const lineBreak = text.endsWith('\n') ? '' : state.lineBreak;
  return { at, behind: lineBreak + continuedSigns(state.sliceDoc(line.from, at)) };
}

/**
 * Words that are dropped on what is drawn for the signs of an item go to its words, and those on the name of a link beside it.
 * Amid the two stars of a mark, where the arrows lead as well, nothing but signs has its place.
 */
const putWords = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = putText(tr);
  if (!put || put.from < put.to) return tr;
  let place: Place | null = null;
  if (isDropped(tr)) {
    const at = put.text.lines > 1 ? null : cursorPlace(state, put.from);
    if (at !== null && at !== put.from) place = { at, behind: '' };
  } else place = lineAbove(state, put.from, put.text.toString());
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

/** Keeps words, and the cursor that goes up and down, out of the signs which make items and fences of lines. */
export const wordsPlaces: Extension = [
  Prec.highest(
    keymap.of(
      ['ArrowUp', 'ArrowDown'].map((key) => ({ key, run: keepToStart, shift: keepToStart })),
    ),
  ),
  wordsColumn,
  putWords,
];
