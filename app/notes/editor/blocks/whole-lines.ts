import { type ChangeSpec, EditorState, type Extension, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { isFence } from './fence-edges';
import { textStart } from '../lists/list-items';

/**
 * Three presses select a line with its line break, so that it can go as a whole. What is written in its place gets a line
 * break again, or it would join the next line. So it does, however words were selected with their line break, before an
 * item, a heading or a fence: they would be none any more.
 */
const keepBreaks = EditorState.transactionFilter.of((tr) => {
  const { doc, selection, lineBreak } = tr.startState;
  const { from, to, empty, undirectional: isPressed } = selection.main;
  const next = doc.lineAt(to);
  const isWritten = tr.isUserEvent('input.type') || tr.isUserEvent('input.paste');
  if (!isWritten || empty || next.from !== to) return tr;
  const isBreakAlone = isBlank(doc.sliceString(from, to)) && from > doc.lineAt(from).from;
  const isNextPlain = textStart(next) === to;
  const isNextFence = isFence(tr.startState, next);
  if (!isPressed && !isNextFence && (isBreakAlone || isNextPlain)) return tr;
  let end: number | undefined;
  tr.changes.iterChanges((start, stop, _start, written, inserted) => {
    const isLine = inserted.lines > 1 && inserted.line(inserted.lines).length === 0;
    if (start === from && stop === to && !isLine && inserted.length > 0) end = written;
  });
  if (end === undefined) return tr;
  return [tr, { changes: { from: end, insert: lineBreak }, sequential: true }];
});

/** Enter begins a line as deep as the selected ones; where these went with their line break, it is the next one, which stays. */
const keepDepth = EditorState.transactionFilter.of((tr) => {
  const { to, empty } = tr.startState.selection.main;
  const isEnter = tr.annotation(Transaction.userEvent) === 'input';
  if (!isEnter || empty || tr.startState.doc.lineAt(to).from !== to) return tr;
  const changes: ChangeSpec[] = [];
  tr.changes.iterChanges((_from, stop, start, end, inserted) => {
    const isIndented = inserted.lines === 2 && isBlank(inserted.toString());
    if (stop === to && isIndented) changes.push({ from: start + 1, to: end });
  });
  return [tr, { changes, sequential: true }];
});

export const wholeLines: Extension = [keepBreaks, keepDepth];
