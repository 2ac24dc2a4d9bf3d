import {
  EditorSelection,
  EditorState,
  type Extension,
  Prec,
  type SelectionRange,
  type StateCommand,
} from '@codemirror/state';
import { type EditorView, keymap } from '@codemirror/view';

import { isBlank } from '~/grammar/lines';

import { isAmidFence } from './blocks/code-lines';
import { contentStart, joinedStart, textStart } from './lists/list-items';
import { isInCode } from './markdown';

/** Home goes to a line's first word, behind what makes an item, a quote or a heading of it, and from there to its start. */
const toWords =
  (selects: boolean) =>
  (view: EditorView): boolean => {
    const { main, ranges } = view.state.selection;
    const line = view.state.doc.lineAt(main.head);
    const words = isInCode(view.state, line.to) ? line.from : textStart(line);
    const row = view.moveToLineBoundary(main, false).head;
    // Below its first row an item is like any other text.
    const isWithinRow = row > words && row !== main.head;
    if (ranges.length > 1 || words === line.from || isWithinRow) return false;
    const head = main.head > words ? words : line.from;
    view.dispatch({
      selection: { anchor: selects ? main.anchor : head, head },
      scrollIntoView: true,
      userEvent: 'select',
    });
    return true;
  };

/** The way to the start of the scroll leads to its first word. */
const toFirstWord: StateCommand = ({ state, dispatch }) => {
  const anchor = textStart(state.doc.line(1));
  dispatch(state.update({ selection: { anchor }, scrollIntoView: true, userEvent: 'select' }));
  return true;
};

/** So does the way up from its first line, which would end before the signs there. */
const upToFirstWord =
  (selects: boolean) =>
  (view: EditorView): boolean => {
    const { main, ranges } = view.state.selection;
    const line = view.state.doc.line(1);
    const head = textStart(line);
    const isWithin = main.head >= head && (selects ? main.to : main.from) <= line.to;
    const isTop = isWithin && view.moveVertically(main, false).head === 0;
    if (ranges.length > 1 || head === 0 || !isTop) return false;
    const selection = { anchor: selects ? main.anchor : head, head };
    view.dispatch({ selection, scrollIntoView: true, userEvent: 'select' });
    return true;
  };

/** The next place of a cursor that goes word by word: what makes an item or a heading of a line is no word. */
function nextWord(view: EditorView, range: SelectionRange, forward: boolean): SelectionRange {
  const { doc } = view.state;
  const next = view.moveByGroup(range, forward);
  const line = doc.lineAt(next.head);
  const words = EditorSelection.cursor(textStart(line));
  if (next.head >= words.head || isInCode(view.state, line.to)) return next;
  if (forward) return words.head === line.to ? words : view.moveByGroup(words, true);
  if (range.head > words.head) return words;
  return line.number === 1 ? range : nextWord(view, EditorSelection.cursor(line.from), false);
}

/** Among the signs of an item the next letter would make plain text of it. */
const byWord =
  (forward: boolean, selects: boolean) =>
  (view: EditorView): boolean => {
    const { main, ranges } = view.state.selection;
    if (ranges.length > 1 || !(main.empty || selects)) return false;
    const { head } = nextWord(view, main, forward);
    const selection = { anchor: selects ? main.anchor : head, head };
    view.dispatch({ selection, scrollIntoView: true, userEvent: 'select' });
    return true;
  };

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

/**
 * Keys lead the cursor past the signs that make an item, a quote, a heading or a fence of a line: among them the next letter
 * would make plain text of it.
 */
export const cursorKeys: Extension = [
  Prec.highest(
    keymap.of([
      ...[{ key: 'Home' }, { mac: 'Cmd-ArrowLeft' }, { mac: 'Ctrl-a' }].map((name) => ({
        ...name,
        run: toWords(false),
        shift: toWords(true),
      })),
      { key: 'Mod-Home', run: toFirstWord },
      { mac: 'Cmd-ArrowUp', run: toFirstWord },
      ...[false, true].flatMap((forward) => {
        const keys = { run: byWord(forward, false), shift: byWord(forward, true) };
        const arrow = forward ? 'ArrowRight' : 'ArrowLeft';
        return [
          { key: `Mod-${arrow}`, mac: `Alt-${arrow}`, ...keys },
          // The kit would go to the start of an item's signs.
          { key: `Alt-${arrow}`, ...keys },
        ];
      }),
      { key: 'ArrowUp', run: upToFirstWord(false), shift: upToFirstWord(true) },
      ...['ArrowUp', 'ArrowDown'].map((key) => ({ key, run: keepToStart, shift: keepToStart })),
    ]),
  ),
  wordsColumn,
];
