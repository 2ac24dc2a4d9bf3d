import { syntaxTree } from '@codemirror/language';
import { EditorState, type Extension, type Line } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { wordsStart } from './list-items';

/** Whether the line opens or closes a block of code or a drawing. */
export function isFence(state: EditorState, { from, text }: Line): boolean {
  const start = wordsStart(text) || text.search(/[^\s>]|$/);
  const { name, parent } = syntaxTree(state).resolveInner(from + start, 1);
  return name === 'CodeMark' && parent?.name === 'FencedCode';
}

/**
 * Keeps the line break between a fence and other words: joined, the fence would be none any more, and all that follows would
 * become code. Below a drawing it can't even be seen.
 */
export const fenceEdges: Extension = EditorState.transactionFilter.of((tr) => {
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
