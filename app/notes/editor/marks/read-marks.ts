import { syntaxTree } from '@codemirror/language';
import { type EditorState, Text } from '@codemirror/state';
import type { SyntaxNode, Tree } from '@lezer/common';

import { textStart } from '../lists/list-items';
import { scrollMarkdown } from '../markdown';
import { type Made, madeMarks } from './made-marks';

/** Words between two marks, which stand from `from` to `start` and from `end` to `to`. */
export interface Marked {
  readonly from: number;
  readonly start: number;
  readonly end: number;
  readonly to: number;
  readonly opening: string;
  readonly closing: string;
}

/** Whether a text is nothing but signs that mark words. */
export const isMarks = (text: string): boolean => /^[*~=_`]*$/.test(text);

const marked = /^(?:StrongEmphasis|Emphasis|Strikethrough|Highlight|InlineCode|Link|WikiLink)$/;

/** Where the first mark of a node ends, and where the last one begins. */
function innerEnds(node: SyntaxNode, text: Text): readonly (number | undefined)[] {
  const { name, from, to, firstChild, lastChild } = node;
  if (name === 'WikiLink') {
    // What stands before "|" isn't seen.
    const opening = /^!?\[\[(?:[^|]*\|(?=.+\]\]$))?/.exec(text.sliceString(from, to));
    return [from + (opening?.[0].length ?? 0), to - 2];
  }
  if (name !== 'Link') return [firstChild?.to, lastChild?.from];
  const [opening, closing, address] = node.getChildren('LinkMark');
  // Brackets alone are brackets.
  return address ? [opening?.to, closing?.from] : [];
}

/**
 * Whether signs are rather those of a sum or a path, as in "2*3*4", "a==b or c==d" and "*.md": the grammar reads marks. In
 * Korean a particle follows marked words without a blank.
 */
function areOperators(text: Text, { from, start, to, opening }: Marked): boolean {
  const sides = [text.sliceString(Math.max(0, from - 1), from), text.sliceString(to, to + 1)];
  if (opening !== '*')
    return /^[*~=]/.test(opening) && sides.every((side) => /[a-z\d/]/i.test(side));
  return (
    sides.some((side) => /[a-z\d]/i.test(side)) ||
    sides.every((side) => /[\p{L}/.]/u.test(side)) ||
    /^\.\w/.test(text.sliceString(start, start + 2))
  );
}

const isMade = ({ from, to, opening }: Marked, made: readonly Made[]): boolean =>
  made.some((each) => each.mark === opening && each.from <= to && each.to >= from);

/** All that is drawn as marked, from the outside to the inside. */
function drawnMarks(tree: Tree, text: Text, from: number, to: number): readonly Marked[] {
  const found: Marked[] = [];
  tree.iterate({
    from,
    to,
    enter({ name, node }) {
      const [start, end] = marked.test(name) ? innerEnds(node, text) : [];
      if (start === undefined || end === undefined) return;
      const opening = text.sliceString(node.from, start);
      const closing = text.sliceString(end, node.to);
      found.push({ from: node.from, start, end, to: node.to, opening, closing });
    },
  });
  return found;
}

const readMarks = (
  tree: Tree,
  text: Text,
  from: number,
  to: number,
  made: readonly Made[] = [],
): readonly Marked[] =>
  drawnMarks(tree, text, from, to).filter(
    (each) => isMade(each, made) || !areOperators(text, each),
  );

/** A stretch of text as the user sees it, without what marks its words. */
export function seenText(state: EditorState, from: number, to: number): string {
  const marks = drawnMarks(syntaxTree(state), state.doc, from, to)
    .flatMap(({ from: opening, start, end, to: last }) => [
      { from: opening, to: start },
      { from: end, to: last },
    ])
    .toSorted((one, other) => one.from - other.from);
  let seen = '';
  let at = from;
  for (const mark of marks) {
    seen += state.sliceDoc(at, Math.max(at, mark.from));
    at = Math.max(at, mark.to);
  }
  return seen + state.sliceDoc(at, Math.max(at, to));
}

/** All that is marked or a link in a stretch of text or right beside it, from the outside to the inside. */
export const marksIn = (state: EditorState, from: number, to: number): readonly Marked[] =>
  readMarks(syntaxTree(state), state.doc, from, to, state.field(madeMarks, false));

/** The same with what only marks part from the stretch. */
function marksAround(state: EditorState, from: number, to: number): readonly Marked[] {
  const found = marksIn(state, from, to);
  let [first, last] = [from, to];
  for (const each of found) {
    if (each.to === from) first = Math.min(first, each.end);
    if (each.start === from) first = Math.min(first, each.from);
    if (each.from === to) last = Math.max(last, each.start);
    if (each.end === to) last = Math.max(last, each.to);
  }
  return first < from || last > to ? marksAround(state, first, last) : found;
}

/** The same for words alone; `placeOf` tells where they stand. */
const marksOfWords = (words: string, placeOf: (at: number) => number): readonly Marked[] =>
  readMarks(scrollMarkdown.parser.parse(words), Text.of([words]), 0, words.length).map((each) => ({
    ...each,
    from: placeOf(each.from),
    start: placeOf(each.start),
    end: placeOf(each.end),
    to: placeOf(each.to),
  }));

/** What is marked in the first and the last line of a text that is put in at a place. */
export function marksAtEnds(text: Text, place: number): readonly Marked[] {
  const numbers = new Set([1, text.lines]);
  return [...numbers].flatMap((number) => {
    const line = text.line(number);
    const start = textStart(line);
    return marksOfWords(line.text.slice(start - line.from), (at) => place + start + at);
  });
}

const signsOf = (marks: readonly Marked[]): number =>
  marks.reduce((sum, { opening, closing }) => sum + opening.length + closing.length, 0);

/**
 * What is marked at both ends of a stretch that the user changes. Beside a cursor the marks count that wait for a word there: the
 * grammar reads none that have a blank or nothing between them.
 */
export function marksBeside(
  state: EditorState,
  from: number,
  to: number,
  isAwaited: boolean,
): readonly Marked[] {
  const { doc, selection } = state;
  const { head, empty } = selection.main;
  const line = doc.lineAt(head);
  const start = textStart(line);
  const ends = from === to ? [from] : [from, to];
  const found = ends.flatMap((at) => marksAround(state, at, at));
  if (!empty || head < start || from > head || to < head) return found;
  const isUnread = (at: number) =>
    /[*~=_`]/.test(state.sliceDoc(at, at + 1)) &&
    !found.some((each) => (at >= each.from && at < each.start) || (at >= each.end && at < each.to));
  if (!isAwaited && ![Math.max(head - 1, start), head].some(isUnread)) return found;
  const words = `${state.sliceDoc(start, head)}가${state.sliceDoc(head, line.to)}`;
  const awaited = marksOfWords(words, (at) => at + start - (at > head - start ? 1 : 0));
  const read = marksIn(state, start, line.to).filter(
    (each) => each.from >= start && each.to <= line.to,
  );
  // Amid a mark a word would only break it.
  if (signsOf(awaited) < signsOf(read)) return found;
  return [...found.filter((each) => each.from < start || each.to > line.to), ...awaited];
}
