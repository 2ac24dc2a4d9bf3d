import { type ChangeSpec, EditorState, type Extension, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { isInCode } from '../markdown';

/**
 * The kit takes the blank away between two words that Enter parts. It stays at the end of the first, so that Backspace joins them
 * as they were.
 */
export const partedWords: Extension = EditorState.transactionFilter.of((tr) => {
  const { doc, selection } = tr.startState;
  const { head, empty } = selection.main;
  const isEnter = tr.annotation(Transaction.userEvent) === 'input' && empty;
  if (!isEnter || selection.ranges.length > 1 || isInCode(tr.startState, head)) return tr;
  const changes: ChangeSpec[] = [];
  tr.changes.iterChanges((from, to, start, _end, inserted) => {
    const blanks = doc.sliceString(from, to);
    const isParted = inserted.lines > 1 && inserted.line(1).length === 0 && isBlank(blanks);
    const sides = [
      doc.sliceString(doc.lineAt(from).from, from),
      doc.sliceString(to, doc.lineAt(to).to),
    ];
    const isAmidWords = !sides.some(isBlank);
    if (isParted && isAmidWords && from <= head && to >= head) {
      changes.push({ from: start, insert: blanks });
    }
  });
  return changes.length > 0 ? [tr, { changes, sequential: true }] : tr;
});
