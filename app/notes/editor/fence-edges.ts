import { syntaxTree } from '@codemirror/language';
import { EditorSelection, EditorState, type Extension, type Line } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { isBlank } from '~/grammar/lines';

import { wordsStart } from './list-items';
import { codeAt } from './markdown';
import { beforeSyllable, beginsSyllable } from './replaced-selection';

/** Where a line's words or its fence begin, behind the signs of quotes and items. */
export const contentStart = (text: string): number => wordsStart(text) || text.search(/[^\s>]|$/);

/** Whether the line opens or closes a block of code or a drawing. */
export function isFence(state: EditorState, { from, text }: Line): boolean {
  const { name, parent } = syntaxTree(state).resolveInner(from + contentStart(text), 1);
  return name === 'CodeMark' && parent?.name === 'FencedCode';
}

export interface Lines {
  /** The numbers of the first and the last line. */
  readonly first: number;
  readonly last: number;
}

/** The fenced block around a line, as a whole. */
export function codeLines(state: EditorState, number: number): Lines | null {
  const code = codeAt(state, state.doc.line(number).to);
  if (!code) return null;
  return { first: state.doc.lineAt(code.from).number, last: state.doc.lineAt(code.to).number };
}

export function selectedLines({ doc, selection }: EditorState): Lines {
  const { from, to, empty } = selection.main;
  return { first: doc.lineAt(from).number, last: doc.lineAt(empty ? to : to - 1).number };
}

/** The selected lines with the whole of each block of code that they would tear; null amid the lines of one. */
export function wholeSelected(state: EditorState): Lines | null {
  const { first, last } = selectedLines(state);
  const [upper, lower] = [codeLines(state, first), codeLines(state, last)];
  const isEdge = [first, last].some((number) => isFence(state, state.doc.line(number)));
  if (upper && last <= upper.last && !isEdge) return null;
  return { first: upper?.first ?? first, last: lower?.last ?? last };
}

/** The line break between a fence and other words stays. Below a drawing it can't even be seen. */
const keepBreaks = EditorState.transactionFilter.of((tr) => {
  const { doc, selection } = tr.startState;
  if (!selection.main.empty || !tr.isUserEvent('delete')) return tr;
  let breaksFence = false;
  tr.changes.iterChanges((from, to, _from, _to, inserted) => {
    const [above, below] = [doc.lineAt(from), doc.lineAt(to)];
    const isJoined =
      below.number === above.number + 1 &&
      inserted.length === 0 &&
      !isBlank(doc.sliceString(above.from, from)) &&
      !isBlank(doc.sliceString(to, below.to));
    breaksFence ||= isJoined && [above, below].some((line) => isFence(tr.startState, line));
  });
  return breaksFence ? [] : tr;
});

/** A line of its own for what is written right before a fence, or behind the last one of a block. Null anywhere else. */
function roomBeside(state: EditorState): { above: boolean; insert: string } | null {
  const { head, empty } = state.selection.main;
  const line = state.doc.lineAt(head);
  if (!empty || !isFence(state, line)) return null;
  const start = line.from + contentStart(line.text);
  const above = head <= start;
  const isLast = line.from > (codeAt(state, line.to)?.from ?? line.from);
  const isBehind = isLast && /^([`~])\1*\s*$/.test(state.sliceDoc(start, head));
  if (!above && !(isBehind && isBlank(state.sliceDoc(head, line.to)))) return null;
  // The rest stays in the quote or the item.
  const signs = state.sliceDoc(line.from, Math.min(head, start)).replace(/[^\s>]/g, ' ');
  return { above, insert: state.lineBreak + signs };
}

const giveRoom = EditorState.transactionFilter.of((tr) => {
  const isComposed = tr.isUserEvent('input.type.compose');
  if (isComposed || !(tr.isUserEvent('input.type') || tr.isUserEvent('input.paste'))) return tr;
  const room = roomBeside(tr.startState);
  const { head } = tr.startState.selection.main;
  let place: number | undefined;
  tr.changes.iterChanges((from, _to, _from, end, inserted) => {
    const isApart = inserted.line(room?.above ? inserted.lines : 1).length === 0;
    // More backticks make a longer fence.
    const hasWords = /[^\s`~]/.test(inserted.toString());
    if (from === head && hasWords && !isApart) place = room?.above ? end : head;
  });
  if (!room || place === undefined) return tr;
  return [tr, { changes: { from: place, insert: room.insert }, sequential: true }];
});

const giveSyllablesRoom = EditorView.domEventObservers({
  keydown(event, view) {
    const room = beginsSyllable(event) && !view.state.readOnly ? roomBeside(view.state) : null;
    if (!room) return;
    const { head } = view.state.selection.main;
    view.dispatch({
      changes: { from: head, insert: room.insert },
      selection: EditorSelection.cursor(room.above ? head : head + room.insert.length),
      userEvent: beforeSyllable,
    });
  },
});

/** Keeps a fence alone on its line, or it would be none any more, and all that follows would become code. */
export const fenceEdges: Extension = [keepBreaks, giveRoom, giveSyllablesRoom];
