import { type ChangeSpec, EditorState, type Extension, Transaction } from '@codemirror/state';

import { blankMarks } from '~/grammar/line-marks';
import { isBlank } from '~/grammar/lines';

import { isInCode } from '../markdown';

/** Whether a text begins with a quest's date, tag or the like. */
const beginsWithMark = (text: string): boolean => isBlank(blankMarks(text).charAt(0));

/**
 * The kit takes the blank away between two words that Enter parts. It stays at the end of the first, so that Backspace joins them
 * as they were, and before a date: this would be none right behind the next letter.
 */
export const partedWords: Extension = EditorState.transactionFilter.of((tr) => {
  const { doc, selection } = tr.startState;
  const { main } = selection;
  const isEnter = tr.annotation(Transaction.userEvent) === 'input';
  if (!isEnter || selection.ranges.length > 1 || isInCode(tr.startState, main.head)) return tr;
  const changes: ChangeSpec[] = [];
  tr.changes.iterChanges((from, to, start, end, inserted) => {
    const blanks = doc.sliceString(main.empty ? from : main.to, to);
    const isParted = inserted.lines > 1 && isBlank(inserted.line(1).text) && isBlank(blanks);
    const sides = [
      doc.sliceString(doc.lineAt(from).from, from),
      doc.sliceString(to, doc.lineAt(to).to),
    ];
    const isAmidWords = !sides.some(isBlank);
    if (isParted && isAmidWords && from <= main.from && to >= main.to) {
      const isKept = main.empty && inserted.line(1).length === 0;
      if (isKept) changes.push({ from: start, insert: blanks });
      if (beginsWithMark(sides[1]?.trimStart() ?? '')) changes.push({ from: end, insert: ' ' });
    }
  });
  return changes.length > 0 ? [tr, { changes, sequential: true }] : tr;
});
