import { type ChangeSpec, EditorState, type Extension, type Text } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';

import { clamp } from '~/base/numbers';
import { isBlank } from '~/grammar/lines';

import { contentStart } from '../lists/list-items';
import { isInCode, scrollMarkdown } from '../markdown';
import { isFence } from './code-lines';
import { fencesAround } from './half-fences';
import { isDropped, putText } from './put-text';

/** Addresses, a link's target, footnotes, the ends of a comment, marks of several characters, and the start of a line. */
const signs = /^[\s>]+|https?:\/\/\S+|\]\([^()]*\)|!\[+|\[\^[^\]]+\]:?|<!--|-->|([*~=`-])\1+/g;

/** What parts a table's head from its rows. */
const tableUnderline = /^[\s>]*\|(?=.*-)[\s:|-]+$/;
const tableRow = /^([\s>]*\|[ \t]*).*?([ \t]*\|[ \t]*)$/;

interface Place {
  readonly at: number;
  /** What parts the dropped text from a sign that would go on with it. */
  readonly blank: string;
}

/** The end of the sign amid which a place is, or the cell next to it: words before or behind a row would end its table. */
function placeFor(state: EditorState, at: number, text: Text): Place {
  const line = state.doc.lineAt(at);
  for (const { 0: sign, index } of line.text.matchAll(signs)) {
    const [from, to] = [line.from + index, line.from + index + sign.length];
    if (from < at && at < to) return { at: to, blank: sign.startsWith('http') ? ' ' : '' };
  }
  const [, first = '', last = ''] = tableRow.exec(line.text) ?? [];
  const isRow = first !== '' && text.lines === 1 && !text.line(1).text.includes('|');
  const cell = clamp(at, line.from + first.length, line.to - last.length);
  return { at: isRow ? cell : at, blank: '' };
}

function isAmidFence(state: EditorState, place: number): boolean {
  const line = state.doc.lineAt(place);
  const isAmid = place > line.from + contentStart(line.text);
  return isAmid && !isBlank(state.sliceDoc(place, line.to)) && isFence(state, line);
}

/** Whether a place is between the fences of code of which just one is selected. */
function isInOtherHalf(state: EditorState, place: number): boolean {
  const { from, to } = state.selection.main;
  const { opening, closing } = fencesAround(state, state.doc.lineAt(place)) ?? {};
  if (!opening || place <= state.doc.lineAt(opening.from).from) return false;
  return [opening, closing].some((fence) => fence && from < fence.to && to > fence.from);
}

/** Whether a text begins code that it doesn't end: all below it would become code. */
function opensCode(text: string): boolean {
  const end = text.trimEnd().length;
  let node: SyntaxNode | null = scrollMarkdown.parser.parse(text).resolve(end, -1);
  while (node && node.name !== 'FencedCode') node = node.parent;
  return node?.getChildren('CodeMark').length === 1;
}

/**
 * What is dropped amid a sign, which would mean nothing any more, comes right behind it. Amid a fence or a table's underline it
 * has no place, nor has one half of some code in the other, or a fence alone anywhere: it stays where it was.
 */
export const dropPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = isDropped(tr) ? putText(tr) : null;
  if (!put || put.from < put.to) return tr;
  const isMoved = tr.isUserEvent('move.drop');
  const line = state.doc.lineAt(put.from);
  const isText = !isInCode(state, put.from) || isFence(state, line);
  const isUnderline = isText && put.text.lines === 1 && tableUnderline.test(line.text);
  const isTorn = isMoved && isInOtherHalf(state, put.from);
  const isLost = isUnderline || isTorn || isAmidFence(state, put.from);
  const text = put.text.toString();
  // Nobody means to move blanks alone.
  if (isLost || isBlank(text) || opensCode(text)) return [];
  const { at, blank } = placeFor(state, put.from, put.text);
  if (!isText || at === put.from) return tr;
  const specs: ChangeSpec[] = [{ from: at, insert: blank + text }];
  tr.changes.iterChanges((from, to) => {
    if (from < to) specs.push({ from, to });
  });
  const changes = state.changes(specs);
  const [start, head] = [changes.mapPos(at, -1), changes.mapPos(at, 1)];
  return {
    changes,
    selection: { anchor: start + blank.length, head },
    userEvent: isMoved ? 'move.drop' : 'input.drop',
  };
});
