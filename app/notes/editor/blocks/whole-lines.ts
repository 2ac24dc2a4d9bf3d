import { type ChangeSpec, EditorState, type Extension, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { joinedStart, textStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { putOverSelection, type PutText } from './put-text';

/**
 * What has to change when selected words go together with the line break behind them: the item, quote or heading of the next line
 * keeps a line of its own. Whoever selects the line break alone joins both lines, as Delete does.
 */
function leftBreak(state: EditorState, { from, to, start, end }: PutText): ChangeSpec {
  const { doc, lineBreak } = state;
  const [line, next] = [doc.lineAt(from), doc.lineAt(to)];
  const signs = next.text.slice(0, joinedStart(next.text));
  if (from === line.from || isBlank(signs) || isInCode(state, next.to)) return [];
  if (isBlank(doc.sliceString(from, to))) return { from: end, to: end + signs.length };
  return isBlank(doc.sliceString(line.from, from))
    ? { from: start - (from - line.from), to: start }
    : { from: end, insert: lineBreak };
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
  if (!put || next.from !== to) return tr;
  if (put.text.length === 0)
    return [tr, { changes: leftBreak(tr.startState, put), sequential: true }];
  if (tr.annotation(Transaction.userEvent) === 'input') {
    // Enter begins a line as deep as the selected ones. Here that is the next one, which stays as it is.
    const isIndented = put.to === to && put.text.lines === 2 && isBlank(put.text.toString());
    const changes = isIndented ? { from: put.start + 1, to: put.end } : [];
    return [tr, { changes, sequential: true }];
  }
  const isLine = put.text.lines > 1 && put.text.line(put.text.lines).length === 0;
  const isBreakAlone = isBlank(doc.sliceString(from, to)) && from > doc.lineAt(from).from;
  const isNextPlain = textStart(next) === to;
  if (isLine || (!isPressed && (isBreakAlone || isNextPlain))) return tr;
  return [tr, { changes: { from: put.end, insert: lineBreak }, sequential: true }];
});
