import { EditorState, type Extension, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { textStart } from '../lists/list-items';
import { putOverSelection } from './put-text';

/**
 * Three presses select a line with its line break, so that it can go as a whole. What is written in its place gets a line
 * break again, or it would join the next line. So it does, however words were selected with their line break, before an
 * item, a heading or a fence: they would be none any more.
 */
const keepBreaks = EditorState.transactionFilter.of((tr) => {
  const { doc, selection, lineBreak } = tr.startState;
  const { from, to, undirectional: isPressed } = selection.main;
  const put = putOverSelection(tr);
  const next = doc.lineAt(to);
  if (!put || put.text.length === 0 || next.from !== to) return tr;
  const isLine = put.text.lines > 1 && put.text.line(put.text.lines).length === 0;
  const isBreakAlone = isBlank(doc.sliceString(from, to)) && from > doc.lineAt(from).from;
  const isNextPlain = textStart(next) === to;
  if (isLine || (!isPressed && (isBreakAlone || isNextPlain))) return tr;
  return [tr, { changes: { from: put.end, insert: lineBreak }, sequential: true }];
});

/** Enter begins a line as deep as the selected ones; where these went with their line break, it is the next one, which stays. */
const keepDepth = EditorState.transactionFilter.of((tr) => {
  const { to } = tr.startState.selection.main;
  const put = putOverSelection(tr);
  const isEnter = tr.annotation(Transaction.userEvent) === 'input';
  if (!put || !isEnter || put.to > to || tr.startState.doc.lineAt(to).from !== to) return tr;
  const isIndented = put.text.lines === 2 && isBlank(put.text.toString());
  const changes = isIndented ? { from: put.start + 1, to: put.end } : [];
  return [tr, { changes, sequential: true }];
});

export const wholeLines: Extension = [keepBreaks, keepDepth];
