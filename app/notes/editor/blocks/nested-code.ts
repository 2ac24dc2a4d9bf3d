import {
  ChangeSet,
  type ChangeSpec,
  EditorState,
  type Extension,
  type Transaction,
} from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';

import { isBlank, lineIndent } from '~/grammar/lines';

import { continuedSigns } from '../lists/list-items';
import { codeAt } from '../markdown';
import { looksLikeFence } from './code-lines';
import { isEdit } from './put-text';

interface Place {
  /** What stands before the first fence, with blanks for an item's marker. */
  readonly lead: string;
  readonly quotes: number;
  /** How far the item's words are indented. */
  readonly indent: number;
}

/** The quotes and the item in which a block of code stands; null for one of its own, and for one that moves as a whole. */
function placeOf({ changes, startState: { doc } }: Transaction, code: SyntaxNode): Place | null {
  const { from, text } = doc.lineAt(code.from);
  let isMoved = false;
  changes.iterChangedRanges((start) => {
    isMoved ||= start >= from && start < code.from;
  });
  if (isMoved) return null;
  const lead = continuedSigns(text.slice(0, code.from - from));
  const quotes = lead.split('>').length - 1;
  const mark = code.parent?.getChild('ListMark');
  if (!mark) return quotes > 0 ? { lead, quotes, indent: 0 } : null;
  const item = doc.lineAt(mark.from);
  const before = lineIndent(item.text.slice(0, mark.from - item.from));
  return { lead, quotes, indent: before + mark.to - mark.from + 1 };
}

/**
 * Keeps changed lines of code in the item or the quote in which the code stands: one line outside would end it, and its last
 * fence would make code of all that follows.
 */
export const nestedCode: Extension = EditorState.transactionFilter.of((tr) => {
  const { startState: state, newDoc, newSelection } = tr;
  if (!isEdit(tr)) return tr;
  const changes: ChangeSpec[] = [];
  tr.changes.iterChanges((fromA, toA, fromB, toB) => {
    const line = state.doc.lineAt(fromA);
    const code = codeAt(state, line.to);
    const place = code && fromA > code.from ? placeOf(tr, code) : null;
    if (!code || !place) return;
    const isOpening = line.from <= code.from;
    // What follows the code belongs to none of this.
    const last = newDoc.lineAt(toB).number - Number(toA > code.to);
    for (let number = newDoc.lineAt(fromB).number + Number(isOpening); number <= last; number++) {
      const { from, to, text } = newDoc.line(number);
      // The rest was written below the code.
      if (toA > code.to && looksLikeFence(text)) break;
      const [signs = ''] = /^[\s>]*/.exec(text) ?? [];
      const isQuoted = signs.split('>').length > place.quotes;
      const isDeep = place.quotes > 0 || lineIndent(text) >= place.indent;
      const isLeft =
        place.quotes === 0 &&
        isBlank(text) &&
        (newSelection.main.head < from || newSelection.main.head > to);
      if (isLeft || (isQuoted && isDeep)) continue;
      changes.push({ from, to: from + signs.length, insert: place.lead });
    }
  });
  if (changes.length === 0) return tr;
  const kept = ChangeSet.of(changes, newDoc.length);
  if (kept.apply(newDoc).eq(state.doc)) return [];
  return [tr, { changes: kept, selection: newSelection.map(kept, 1), sequential: true }];
});
