import { type ChangeSpec, EditorState, type Extension, type Line } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SyntaxNode } from '@lezer/common';

import { isBlank } from '~/grammar/lines';

import { codeAt } from '../markdown';
import { looksLikeFence } from './code-lines';
import { isDropped, putOverSelection, type PutText, putText } from './put-text';

interface Fences {
  readonly opening: SyntaxNode;
  /** Null when the block goes on to the end of the scroll. */
  readonly closing: SyntaxNode | null;
}

/** The fences of the code in which a line stands. */
export function fencesAround(state: EditorState, line: Line): Fences | null {
  const [opening, closing = null] = codeAt(state, line.to)?.getChildren('CodeMark') ?? [];
  return opening ? { opening, closing } : null;
}

/** The blocks of code of which a range holds just one fence: `upper` loses its last, `lower` its first. */
function tornBlocks(
  state: EditorState,
  { from, to }: { readonly from: number; readonly to: number },
): { upper: Fences | null; lower: Fences | null } {
  const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)];
  // Whoever selects a fence alone wants to be rid of it.
  if (first.to >= to - 1) return { upper: null, lower: null };
  const [upper, lower] = [fencesAround(state, first), fencesAround(state, last)];
  const isUpper =
    upper?.closing &&
    upper.opening.to <= from &&
    upper.closing.to > from &&
    upper.closing.from < to;
  const isLower = lower && lower.opening.from >= from && lower.opening.from < to;
  return {
    upper: isUpper ? upper : null,
    lower: isLower && !(lower.closing && lower.closing.from < to) ? lower : null,
  };
}

/** The fence that a word is written over alone, for the next line: who wants to be rid of it deletes it, or writes it anew. */
function fenceOver(state: EditorState, { from, to, text }: PutText): string | null {
  const line = state.doc.lineAt(from);
  const { opening, closing } = fencesAround(state, line) ?? {};
  const isOver = [opening, closing].some((fence) => fence && from <= fence.from && to >= fence.to);
  const isWord = /^\s*[^\s`~]/.test(text.toString());
  if (!closing || !isOver || !isWord || to > line.to + 1) return null;
  return state.lineBreak + state.sliceDoc(line.from, to);
}

/**
 * Without the fence that was selected together with other words, all that follows would become code, or what is left of the
 * code plain text. It stays, then, or the other one goes as well, when nothing is left between them.
 */
const keepFences = EditorState.transactionFilter.of((tr) => {
  const { startState: state, newDoc } = tr;
  const { main } = state.selection;
  const put = putOverSelection(tr);
  if (!put) return tr;
  const { to, start: place, end } = put;
  // Whole lines go with the line break before them.
  const isBroken = tr.isUserEvent('delete.line') && state.doc.lineAt(put.from).to === put.from;
  const from = put.from + Number(isBroken);
  const { upper, lower } = tornBlocks(state, { from, to });
  const isEmptied = isBlank(put.text.toString());
  const fences = put.text.toJSON().filter(looksLikeFence).length;
  if (fences % 2 === 1) return tr;
  if (!(upper || lower)) {
    const insert = fenceOver(state, put);
    return insert ? [tr, { changes: { from: end, insert }, sequential: true }] : tr;
  }

  const changes: ChangeSpec[] = [];
  const kept: string[] = [];
  if (upper?.closing) {
    const opened = state.doc.lineAt(upper.opening.from);
    const closed = state.doc.lineAt(upper.closing.from);
    // Whoever selects from the first fence on has nothing of the code left.
    const isLeft = opened.to < main.from && !isEmptied;
    const isEmpty = !isLeft && isBlank(state.sliceDoc(opened.to, from).replaceAll('>', ''));
    if (isEmpty)
      changes.push({ from: Math.min(tr.changes.mapPos(opened.from, 1), place), to: place });
    // What is written belongs below the code when nothing of this was selected, or when it brings code of its own.
    else if (!isEmptied && (main.from === closed.from || fences > 0)) {
      const lead = newDoc.lineAt(place).from < place ? state.lineBreak : '';
      changes.push({ from: place, insert: lead + closed.text + state.lineBreak });
    } else kept.push(closed.text);
  }
  const opened = lower && state.doc.lineAt(lower.opening.from);
  if (lower && opened) {
    const isEmpty = isBlank(state.sliceDoc(to, lower.closing?.from ?? state.doc.length));
    // The rest of its line may not have been selected.
    if (!isEmpty) kept.push(opened.text.slice(0, to - opened.from));
    else if (lower.closing) changes.push({ from: end, to: tr.changes.mapPos(lower.closing.to) });
  }
  if (kept.length > 0) {
    const last = state.doc.lineAt(to);
    const signs = to > last.from ? (/^[\s>]*/.exec(last.text)?.[0] ?? '') : '';
    if (newDoc.lineAt(end).from < end || isBroken) kept.unshift('');
    if (last.from !== opened?.from && (to === last.from || to < last.to)) kept.push(signs);
    changes.push({ from: end, insert: kept.join(state.lineBreak) });
  } else if (fences > 0 && newDoc.lineAt(end).to > end) {
    // Code that was pasted ends with its fence.
    const before = newDoc.sliceString(newDoc.lineAt(end).from, end);
    if (/[^\s>]/.test(before)) changes.push({ from: end, insert: state.lineBreak });
  }
  return [tr, { changes, sequential: true }];
});

/**
 * What is copied of code gets both fences, or it would make code of all that follows where it is pasted. A fence without any
 * of its code is left out.
 */
const copyFences = EditorView.clipboardOutputFilter.of((text, state) => {
  const { doc, lineBreak, selection } = state;
  const { upper, lower } = tornBlocks(state, selection.main);
  let [{ from, to }, opening, closing] = [selection.main, '', ''];
  if (upper?.closing) {
    const closed = doc.lineAt(upper.closing.from);
    if (isBlank(doc.sliceString(from, closed.from))) from = Math.min(closed.to + 1, to);
    else {
      const opened = doc.lineAt(upper.opening.from);
      const first = doc.lineAt(from);
      // Half a line stays in the quote or the item.
      const lead = doc.sliceString(
        first.from,
        Math.min(from, first.from + upper.opening.from - opened.from),
      );
      opening =
        opened.to < from ? opened.text + lineBreak + lead : doc.sliceString(opened.from, from);
    }
  }
  if (lower) {
    const opened = doc.lineAt(lower.opening.from);
    if (isBlank(doc.sliceString(opened.to, to))) to = Math.max(opened.from, from);
    else if (lower.closing) closing = doc.lineAt(lower.closing.from).text;
  }
  const copied = text.slice(from - selection.main.from, text.length - (selection.main.to - to));
  if (closing === '') return opening + copied;
  const isLine = copied.endsWith(lineBreak);
  return opening + copied + (isLine ? closing + lineBreak : lineBreak + closing);
});

/** Code into which other fences are pasted or dropped gets longer ones: the first of them would end it. */
const outdoFences = EditorState.transactionFilter.of((tr) => {
  const put = tr.isUserEvent('input.type') ? null : putText(tr);
  if (!put) return tr;
  const { startState: state } = tr;
  const { from, to, text } = put;
  const { opening, closing } = fencesAround(state, state.doc.lineAt(from)) ?? {};
  // Pasted right behind the first fence, code comes above it.
  const start = (opening?.to ?? 0) + Number(!isDropped(tr));
  if (!opening || !closing || from < start || to > closing.from) return tr;
  const sign = state.sliceDoc(opening.from, opening.from + 1);
  const runs = text.toString().match(sign === '~' ? /^[\s>]*~{3,}/gm : /^[\s>]*`{3,}/gm) ?? [];
  const longest = Math.max(0, ...runs.map((run) => run.trim().length));
  const insert = sign.repeat(Math.max(0, longest + 1 - (opening.to - opening.from)));
  if (insert === '') return tr;
  const changes = [opening.to, closing.to].map((at) => ({ from: tr.changes.mapPos(at), insert }));
  return [tr, { changes, sequential: true }];
});

export const halfFences: Extension = [keepFences, copyFences, outdoFences];
