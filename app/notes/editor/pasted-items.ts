import { EditorState, type Extension } from '@codemirror/state';

import { wordsStart } from './list-items';
import { isInCode } from './markdown';

/** Items that are pasted behind the marker of an empty one take its place: it would have two markers. */
export const pastedItems: Extension = EditorState.transactionFilter.of((tr) => {
  if (!tr.isUserEvent('input.paste')) return tr;
  const { doc, selection } = tr.startState;
  const { from: at } = selection.main;
  const line = doc.lineAt(at);
  const isEmptyItem = at === line.to && line.length > 0 && wordsStart(line.text) === line.length;
  let pasted = '';
  // A whole line that was copied comes in above the cursor's.
  tr.changes.iterChanges((from, _to, _fromB, _toB, inserted) => {
    if (from === at) pasted = inserted.line(1).text;
  });
  if (selection.ranges.length > 1 || !isEmptyItem || wordsStart(pasted) === 0) return tr;
  if (isInCode(tr.startState, at)) return tr;
  const marker = line.from + line.text.search(/[^\s>]/);
  return [tr, { changes: { from: marker, to: at }, sequential: true }];
});
