import { EditorSelection, type EditorState, type SelectionRange } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

import { blankMarks } from '~/grammar/line-marks';
import { isBlank } from '~/grammar/lines';

import { placeBesideMark } from './mark-keys';
import { isMarks, marksIn } from './read-marks';

/** What has its closing mark in the selection, and its opening one before; from the inside to the outside. */
const closedIn = (state: EditorState, { from, to }: SelectionRange) =>
  marksIn(state, from, from)
    .filter((half) => half.start <= from && half.to > from && half.to <= to)
    .toReversed();

/** What has its opening mark in the selection, and its closing one behind; from the inside to the outside. */
const openedIn = (state: EditorState, { from, to }: SelectionRange) =>
  marksIn(state, to, to)
    .filter((half) => half.end >= to && half.from < to && half.from >= from)
    .toReversed();

/**
 * The selection with the other mark of the words or the link that it holds, when it has only one, and without a part of a mark:
 * the pointer may not even see them.
 */
export function withBothMarks(state: EditorState): { anchor: number; head: number } | undefined {
  const { main } = state.selection;
  const [from, to] = [main.from, main.to].map((at) => placeBesideMark(state, at) ?? at);
  if (from === undefined || to === undefined || from >= to) return undefined;
  const whole = EditorSelection.range(from, to);
  const start = closedIn(state, whole).findLast((half) => half.start === from)?.from ?? from;
  const end = openedIn(state, whole).findLast((half) => half.end === to)?.to ?? to;
  if (start === main.from && end === main.to) return undefined;
  return main.anchor === main.from ? { anchor: start, head: end } : { anchor: end, head: start };
}

/** What is copied of bold words gets both marks; a mark without any of its words is left out. */
export const copiedPairs = EditorView.clipboardOutputFilter.of((text, state) => {
  const { main } = state.selection;
  if (isMarks(text)) return text;
  let [opening, closing] = ['', ''];
  let [first, last] = [main.from, main.to];
  for (const half of closedIn(state, main)) {
    if (half.end > first) opening = half.opening + opening;
    else first = half.to;
  }
  for (const half of openedIn(state, main)) {
    if (half.start < last) closing += half.closing;
    else last = half.from;
  }
  const words = text.slice(first - main.from, text.length - (main.to - last));
  // A date that a mark touches is none, but code has no dates.
  const plain = /`/.test(opening + closing) ? words : blankMarks(words);
  if (isBlank(plain)) return words;
  const [start, end] = [plain.search(/\S/), plain.trimEnd().length];
  return words.slice(0, start) + opening + words.slice(start, end) + closing + words.slice(end);
});
