import { EditorState, type Extension, Transaction, type TransactionSpec } from '@codemirror/state';

import { isBlank, isRuleOrRow } from '~/grammar/lines';

import { joinedStart, textStart, wordsStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { isDropped, putOverSelection, type PutText } from './put-text';

/**
 * What has to change when a selection over several lines goes: words that are left of one line alone keep its signs, and the item,
 * quote or heading below keeps a line of its own. Whoever selects a line break alone joins both lines, as Delete does.
 */
function leftLines(
  { newDoc, startState: state }: Transaction,
  { from, to, start, end }: PutText,
): TransactionSpec {
  const { doc, lineBreak } = state;
  const [upper, lower] = [doc.lineAt(from), doc.lineAt(to)];
  if (upper.from === lower.from || [upper, lower].some((line) => isInCode(state, line.to)))
    return {};
  const words = lower.from + joinedStart(lower.text);
  const signs = doc.sliceString(lower.from, Math.min(to, words));
  if (from <= upper.from + joinedStart(upper.text)) {
    if (isBlank(doc.sliceString(to, lower.to))) return {};
    // An indented line is a part of the item that is left.
    const isPart = /^\s+$/.test(signs) && from > upper.from;
    if (isPart && from === upper.from + wordsStart(upper.text)) return {};
    const line = start - (from - upper.from);
    // What was selected may have been dropped right there.
    if (newDoc.sliceString(line, start) !== doc.sliceString(upper.from, from)) return {};
    const changes = { from: line, to: start, insert: signs };
    return { changes, selection: { anchor: line + words - lower.from } };
  }
  const isBreakAlone = isBlank(doc.sliceString(from, to));
  const isApart = to === lower.from && !isBreakAlone && isRuleOrRow(lower.text);
  if (!isApart && (to >= words || isBlank(doc.sliceString(lower.from, words)))) return {};
  return isBreakAlone
    ? { changes: { from: end, to: end + words - to } }
    : { changes: { from: end, insert: lineBreak + signs } };
}

/** Where the words begin of the line that comes up when the one with the cursor is cut as a whole. */
function wordsBelow({ changes, startState: state }: Transaction): number | null {
  let words: number | null = null;
  changes.iterChanges((_from, to, start, end) => {
    const { from, to: last, text } = state.doc.lineAt(to);
    if (start === end && to === from && !isInCode(state, last)) words = start + joinedStart(text);
  });
  return words;
}

/**
 * Three presses select a line with its line break, so that it can go as a whole. What is written in its place gets a line
 * break again, or it would join the next line. So it does, however words were selected with their line break, before an
 * item or a heading: they would be none any more.
 */
export const wholeLines: Extension = EditorState.transactionFilter.of((tr) => {
  const { doc, selection, lineBreak } = tr.startState;
  const { from, to, undirectional: isPressed } = selection.main;
  const put = putOverSelection(tr);
  const next = doc.lineAt(to);
  if (!put) {
    const isCut = tr.isUserEvent('delete.cut') && selection.ranges.length === 1;
    const anchor = isCut ? wordsBelow(tr) : null;
    return anchor === null ? tr : [tr, { selection: { anchor }, sequential: true }];
  }
  if (put.text.length === 0) {
    const { changes, selection } = leftLines(tr, put);
    // What is dragged away stays selected.
    return [tr, { changes, selection: isDropped(tr) ? undefined : selection, sequential: true }];
  }
  if (next.from !== to) return tr;
  if (tr.annotation(Transaction.userEvent) === 'input') {
    // Enter begins a line as deep as the selected ones. Here that is the next one, which stays as it is.
    const isIndented = put.to === to && put.text.lines === 2 && isBlank(put.text.toString());
    const changes = isIndented ? { from: put.start + 1, to: put.end } : [];
    return [tr, { changes, sequential: true }];
  }
  const isLine = put.text.lines > 1 && put.text.line(put.text.lines).length === 0;
  const isBreakAlone = isBlank(doc.sliceString(from, to)) && from > doc.lineAt(from).from;
  const isNextPlain = textStart(next) === to && !isRuleOrRow(next.text);
  if (isLine || (!isPressed && (isBreakAlone || isNextPlain))) return tr;
  return [tr, { changes: { from: put.end, insert: lineBreak }, sequential: true }];
});
