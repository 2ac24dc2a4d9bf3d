import { type ChangeSpec, EditorState, type Extension, Text } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { wordsStart } from './list-items';
import { isInCode } from './markdown';

/**
 * Items that are pasted behind the marker of an empty one take its place: it would have two markers. All of them go as
 * deep as it stood, and into its quote.
 */
export const pastedItems: Extension = EditorState.transactionFilter.of((tr) => {
  if (!tr.isUserEvent('input.paste')) return tr;
  const { doc, selection } = tr.startState;
  const { from: at } = selection.main;
  const line = doc.lineAt(at);
  const isEmptyItem = at === line.to && line.length > 0 && wordsStart(line.text) === line.length;
  let pasted = Text.empty;
  // A whole line that was copied comes in above the cursor's.
  tr.changes.iterChanges((from, _to, _fromB, _toB, inserted) => {
    if (from === at) pasted = inserted;
  });
  const first = pasted.line(1).text;
  if (selection.ranges.length > 1 || !isEmptyItem || wordsStart(first) === 0) return tr;
  if (isInCode(tr.startState, at)) return tr;
  const marker = line.text.search(/[^\s>]/);
  const [insert, depth] = [line.text.slice(0, marker), first.search(/\S/)];
  const changes: ChangeSpec[] = [{ from: line.from + marker, to: at + depth }];
  for (let number = 2; number <= pasted.lines; number++) {
    const { from, text } = pasted.line(number);
    const to = at + from + Math.min(depth, text.search(/\S|$/));
    if (!isBlank(text)) changes.push({ from: at + from, to, insert });
  }
  return [tr, { changes, sequential: true }];
});
