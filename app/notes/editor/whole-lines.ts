import { EditorState, type Extension } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { isFence } from './fence-edges';
import { beforeSyllable } from './replaced-selection';
import { textStart } from './selected-words';

/**
 * Three presses select a line with its line break, so that it can go as a whole. What is written in its place gets a line
 * break again, or it would join the next line. So it does, however words were selected with their line break, before an
 * item, a heading or a fence: they would be none any more.
 */
export const wholeLines: Extension = EditorState.transactionFilter.of((tr) => {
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
    const isGone = inserted.length === 0 && !tr.isUserEvent(beforeSyllable);
    if (start === from && stop === to && !isLine && !isGone) end = written;
  });
  if (end === undefined) return tr;
  return [tr, { changes: { from: end, insert: lineBreak }, sequential: true }];
});
