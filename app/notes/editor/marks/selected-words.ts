import { syntaxTree } from '@codemirror/language';
import type { EditorState, SelectionRange } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';

import { blankMarks } from '~/grammar/line-marks';
import { dividerLabel, isBlank, isRuleLine } from '~/grammar/lines';

import { codeLines } from '../blocks/code-lines';
import { textStart, wordsStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { placeBesideMark } from './mark-keys';

export interface Words {
  readonly from: number;
  readonly to: number;
}

/** Not so a rule between paragraphs or below a table's head, or marks alone. */
export const hasWords = (text: string): boolean => /[^\s*~=`_:|-]/.test(text);

/** A line that is drawn as a rule with a name, or not at all. */
const isRule = (text: string): boolean => dividerLabel(text) !== null || /^\s*<!--/.test(text);

const links = /^(?:WikiLink|Link|Image|Autolink)$/;

/** The link whose address is at a place: with a mark amid it, it would lead elsewhere. */
function linkAt(state: EditorState, place: number, side: 1 | -1): SyntaxNode | null {
  let node: SyntaxNode | null = syntaxTree(state).resolveInner(place, side);
  const isAddress = /^(?:WikiLink|URL|LinkTitle)$/.test(node.name);
  while (node && !links.test(node.name)) node = node.parent;
  return isAddress ? node : null;
}

/** Where words can begin that are put in at a cursor: not before a quest's box, nor amid an address. Null in code. */
export function cursorPlace(state: EditorState, cursor: number): number | null {
  const line = state.doc.lineAt(cursor);
  if (isInCode(state, line.to)) return null;
  const link = linkAt(state, cursor, 1);
  const isAmid = link !== null && link.from < cursor;
  // Where a link isn't written on, its words begin here.
  const isBeforeWords = isAmid && /[[|]$/.test(state.sliceDoc(link.from, cursor));
  const place = isAmid ? (isBeforeWords ? link.from : link.to) : cursor;
  return Math.max(textStart(line), place);
}

/**
 * The same for a mark, which would be text in code among words: it stands behind that. Null where code waits for its words, and in a
 * rule, which would be none any more.
 */
export function markPlace(state: EditorState, cursor: number, mark = ''): number | null {
  if (isRuleLine(state.doc.lineAt(cursor).text)) return null;
  const beside = cursorPlace(state, cursor);
  const place = beside === null ? null : (placeBesideMark(state, beside) ?? beside);
  if (place === null || mark === '`') return place;
  if (state.sliceDoc(Math.max(0, place - 1), place + 1) === '``') return null;
  const node = syntaxTree(state).resolve(place, 1);
  const code = node.name === 'CodeMark' ? node.parent : node;
  return code?.name === 'InlineCode' && code.from < place ? code.to : place;
}

/**
 * The selected words of each line, and links as a whole. A quest's marks at both ends are none of them: a date with stars
 * is no date. Nor are blanks, behind which bold text doesn't end. A table's cells are pieces of their own.
 */
export function selectedWords(
  state: EditorState,
  { from, to }: Pick<SelectionRange, 'from' | 'to'>,
): readonly Words[] {
  const selected: Words[] = [];
  for (let at = from; at < to;) {
    const line = state.doc.lineAt(at);
    at = line.to + 1;
    if (codeLines(state, line.number) || isRule(line.text)) continue;
    const start = Math.max(from, textStart(line));
    const selectedIn = (text: string) =>
      text.slice(start - line.from, Math.max(start, to) - line.from);
    const plain = selectedIn(blankMarks(line.text));
    const isInItem = wordsStart(line.text) > 0;
    const text = isBlank(plain) && !isInItem ? selectedIn(line.text) : plain;
    const pieces = /^\s*\|/.test(line.text) ? /(?:\\.|[^\\|])+/g : /[^]+/g;
    for (const { 0: words, index } of text.matchAll(pieces)) {
      if (!hasWords(words)) continue;
      const first = start + index + words.search(/\S/);
      const last = first + words.trim().length;
      const whole = linkAt(state, first, 1)?.from ?? first;
      // The name of a link may reach over two pieces.
      if (whole < (selected.at(-1)?.to ?? 0)) continue;
      selected.push({ from: whole, to: linkAt(state, last, -1)?.to ?? last });
    }
  }
  return selected;
}
