import { syntaxTree } from '@codemirror/language';
import { EditorState, type Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { isBlank } from '~/grammar/lines';

import { isDropped, putOverSelection } from './put-text';

/** A comment that is copied without its end gets one, or it would take in all that follows where it is pasted. */
const copyEnds = EditorView.clipboardOutputFilter.of((text, state) => {
  const { from, to } = state.selection.main;
  const comment = syntaxTree(state).resolveInner(to, -1);
  const isHalf = comment.name.startsWith('Comment') && comment.from >= from;
  return isHalf && !state.sliceDoc(comment.from, to).includes('-->') ? `${text} -->` : text;
});

/**
 * Keeps the end of a comment that was selected together with some of its words: without it all that follows would be a part of
 * the comment. Whoever deletes the end alone means it, or writes it anew; dragged away alone, it stays where it was.
 */
const keepEnds = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = putOverSelection(tr);
  if (!put) return tr;
  const { from, to } = put;
  const comment = syntaxTree(state).resolveInner(from, -1);
  if (comment.name !== 'CommentBlock') return tr;
  const [whole = '', words = ''] =
    /^(<!--[^]*?)\s*-->/.exec(state.sliceDoc(comment.from, comment.to)) ?? [];
  const [end, last] = [comment.from + words.length, comment.from + whole.length];
  if (from < comment.from + '<!--'.length || from >= last || to <= end) return tr;
  const isAlone = from >= end && to - 1 <= state.doc.lineAt(last).to;
  const isMeant = !/^\s*[^\s-]/.test(put.text.toString());
  if (isMeant && isAlone && isBlank(state.sliceDoc(last, to))) return isDropped(tr) ? [] : tr;
  const rest = state.sliceDoc(to, state.doc.lineAt(to).to);
  const isApart = to <= comment.to || isBlank(rest);
  const insert = state.sliceDoc(end, Math.min(to, last));
  return [
    tr,
    {
      changes: {
        from: put.end,
        insert: insert + (isApart ? '' : state.lineBreak),
      },
      sequential: true,
    },
  ];
});

export const commentEnds: Extension = [copyEnds, keepEnds];
