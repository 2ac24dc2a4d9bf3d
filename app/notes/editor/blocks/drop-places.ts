import { type ChangeSpec, EditorState, type Extension } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { contentStart } from '../lists/list-items';
import { isInCode } from '../markdown';
import { isFence } from './code-lines';
import { fencesAround } from './half-fences';
import { isDropped, putText } from './put-text';

/** Addresses, a link's target, footnotes, the ends of a comment, marks of several characters, and the start of a line. */
const signs = /^[\s>]+|https?:\/\/\S+|\]\([^()]*\)|!\[+|\[\^[^\]]+\]:?|<!--|-->|([*~=`-])\1+/g;

/** The sign amid which a place is. */
function signAt(state: EditorState, place: number): { text: string; to: number } | null {
  const line = state.doc.lineAt(place);
  for (const { 0: text, index } of line.text.matchAll(signs)) {
    const [from, to] = [line.from + index, line.from + index + text.length];
    if (from < place && place < to) return { text, to };
  }
  return null;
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

/**
 * What is dropped amid a sign, which would mean nothing any more, comes right behind it. Amid a fence it has no place, nor has
 * one half of some code in the other: it stays where it was.
 */
export const dropPlaces: Extension = EditorState.transactionFilter.of((tr) => {
  const { startState: state } = tr;
  const put = isDropped(tr) ? putText(tr) : null;
  if (!put || put.from < put.to) return tr;
  const isMoved = tr.isUserEvent('move.drop');
  if (isAmidFence(state, put.from) || (isMoved && isInOtherHalf(state, put.from))) return [];
  const isText = !isInCode(state, put.from) || isFence(state, state.doc.lineAt(put.from));
  const sign = isText ? signAt(state, put.from) : null;
  if (!sign) return tr;
  // An address goes on to the next blank.
  const blank = sign.text.startsWith('http') ? ' ' : '';
  const specs: ChangeSpec[] = [{ from: sign.to, insert: blank + put.text.toString() }];
  tr.changes.iterChanges((from, to) => {
    if (from < to) specs.push({ from, to });
  });
  const changes = state.changes(specs);
  const [start, head] = [changes.mapPos(sign.to, -1), changes.mapPos(sign.to, 1)];
  return {
    changes,
    selection: { anchor: start + blank.length, head },
    userEvent: isMoved ? 'move.drop' : 'input.drop',
  };
});
