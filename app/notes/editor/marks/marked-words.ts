import {
  ChangeSet,
  type ChangeSpec,
  EditorSelection,
  type EditorState,
  type SelectionRange,
} from '@codemirror/state';

import { textStart } from '../lists/list-items';
import { withSelectionRead } from '../markdown';
import { uncross } from './crossed-marks';
import { emptyMarksAt } from './empty-marks';
import { marksIn, seenText } from './read-marks';
import { hasWords, markPlace, selectedWords, type Words } from './selected-words';

export type RangeEdit = (
  state: EditorState,
  range: SelectionRange,
) => { range: SelectionRange; changes: ChangeSpec };

interface Edit {
  readonly changes: ChangeSet;
  readonly cursor: number;
}

type Mark = '**' | '*' | '~~' | '==' | '`';

const isOverLines = ({ doc }: EditorState, { from, to }: Words) => doc.lineAt(from).to < to;

/** Marks the selected words, or takes their mark away. */
export function toggleMark(mark: Mark): RangeEdit {
  const size = mark.length;
  const sign = mark === '**' ? '*' : mark;
  const remove = (from: number) => ({ from, to: from + size });

  /** Whether a text has the mark at its end, or at its start. Two stars are bold and not italic. */
  const isMark = (signs = '') => (mark === '*' ? signs.length % 2 === 1 : signs.length >= size);
  const endsWithMark = (text: string) => isMark(new RegExp(`[${mark}]*$`).exec(text)?.[0]);
  const startsWithMark = (text: string) => isMark(new RegExp(`^[${mark}]*`).exec(text)?.[0]);

  /** Words between marks that the grammar doesn't read, such as those in "a**(b)**c", or where there are too many. */
  function unreadAt({ doc }: EditorState, { from, to }: Words): readonly Words[] {
    const words = doc.sliceString(from, to);
    if (startsWithMark(words) && endsWithMark(words) && hasWords(words)) return [{ from, to }];
    const before = doc.sliceString(doc.lineAt(from).from, from);
    const after = doc.sliceString(to, doc.lineAt(to).to);
    const isBetween = endsWithMark(before) && startsWithMark(after);
    return isBetween ? [{ from: from - size, to: to + size }] : [];
  }

  /** All that is marked among the words or right beside them, with its marks. */
  function markedAt(state: EditorState, selected: readonly Words[]): readonly Words[] {
    const marked = new Map<number, Words>();
    for (const words of selected) {
      const read = marksIn(state, words.from, words.to).filter(({ opening }) => opening === mark);
      const found = read.length > 0 ? read : unreadAt(state, words);
      for (const each of found) marked.set(each.from, each);
    }
    return [...marked.values()];
  }

  function isMarked(state: EditorState, words: Words): boolean {
    let end = words.from;
    const isPlain = (start: number) => hasWords(state.sliceDoc(end, Math.max(start, end)));
    for (const marked of markedAt(state, [words])) {
      if (isPlain(marked.from)) return false;
      end = Math.max(end, marked.to);
    }
    return !isPlain(words.to);
  }

  /** Words beside others that are marked become part of those: four stars in a row mark nothing. */
  function put(state: EditorState, words: Words): readonly ChangeSpec[] {
    const joined = markedAt(state, [words]).filter((marked) => !isOverLines(state, marked));
    return [
      { from: Math.min(words.from, ...joined.map(({ from }) => from)), insert: mark },
      ...joined.flatMap(({ from, to }) => [remove(from), remove(to - size)]),
      { from: Math.max(words.to, ...joined.map(({ to }) => to)), insert: mark },
    ];
  }

  /** What is marked before the first and behind the last of the words stays so. */
  function take(
    state: EditorState,
    selected: readonly Words[],
    marked = markedAt(state, selected),
  ): readonly ChangeSpec[] {
    const [first, last] = [selected[0]?.from ?? 0, selected.at(-1)?.to ?? 0];
    return marked
      .filter(({ from, to }) => from < last && to > first)
      .flatMap(({ from, to }) => {
        const [start, end] = [from + size, to - size];
        const before = selectedWords(state, { from: start, to: first }).at(-1);
        const [after] = selectedWords(state, { from: last, to: end });
        return [
          before ? { from: before.to, insert: mark } : remove(from),
          after ? { from: after.from, insert: mark } : remove(end),
        ];
      });
  }

  /** Ends the mark around a cursor before it; what is marked behind it stays so. Null where there is none. */
  function endAt(state: EditorState, head: number): Edit | null {
    const [first, ...others] = take(state, [{ from: head, to: head }]);
    if (!first) return null;
    const changes = state.changes([first, ...others]);
    const cursor = state.changes(first).mapPos(head, 1);
    const uncrossed = uncross(state, { from: head, to: head }, changes, mark);
    return uncrossed
      ? { changes: uncrossed.changes, cursor: uncrossed.placeOf(cursor) }
      : { changes, cursor };
  }

  /** Does the same where other marks wait for a word, or takes this one from them. */
  function toggleIn(state: EditorState, head: number, pair: Words): Edit | null {
    let isThere = false;
    const signs = state.sliceDoc(pair.from, head).replace(new RegExp(`[${mark}]+`, 'g'), (run) => {
      if (isThere || !isMark(run)) return run;
      isThere = true;
      return run.slice(size);
    });
    const insert = signs + Array.from(signs).toReversed().join('');
    if (isThere) {
      return { changes: state.changes({ ...pair, insert }), cursor: pair.from + signs.length };
    }
    const bare = withSelectionRead(state.update({ changes: pair, filter: false }).state);
    const edit = endAt(bare, pair.from);
    if (!edit) return null;
    const changes = state.changes(pair).compose(edit.changes);
    const put = ChangeSet.of({ from: edit.cursor, insert }, changes.newLength);
    return { changes: changes.compose(put), cursor: edit.cursor + signs.length };
  }

  /** A cursor beside a mark steps over it: that ends bold text, or goes on with it. */
  function toggleAt(state: EditorState, cursor: number): ReturnType<RangeEdit> {
    const goTo = (head: number, changes: ChangeSpec = []) => ({
      changes,
      range: EditorSelection.cursor(head),
    });
    const head = markPlace(state, cursor, mark);
    if (head === null) return goTo(cursor);
    // Who stands amid the mark is about to leave it.
    if (head !== cursor && state.sliceDoc(cursor - 1, cursor + 1) === mark) return goTo(head);
    const pair = emptyMarksAt(state, head);
    const inner = pair && toggleIn(state, head, pair);
    if (inner) return goTo(inner.cursor, inner.changes);
    const line = state.doc.lineAt(head);
    const [before, after] = [state.sliceDoc(line.from, head), state.sliceDoc(head, line.to)];
    const wordsEnd = Math.max(line.from + before.trimEnd().length, textStart(line));
    if (startsWithMark(after)) {
      if (endsWithMark(state.sliceDoc(line.from, wordsEnd))) {
        return goTo(head - size, [remove(wordsEnd - size), remove(head)]);
      }
      const isBehindBlanks = wordsEnd < head && new RegExp(`^[${mark}]+(?:\\s|$)`).test(after);
      return goTo(
        head + size,
        isBehindBlanks ? [{ from: wordsEnd, insert: mark }, remove(head)] : [],
      );
    }
    if (endsWithMark(before)) return goTo(head - size);
    const outer = pair ? null : endAt(state, head);
    return outer
      ? goTo(outer.cursor, outer.changes)
      : goTo(head + size, { from: head, insert: mark + mark });
  }

  function toggleWords(
    state: EditorState,
    range: SelectionRange,
    words: readonly Words[],
  ): ReturnType<RangeEdit> {
    const [first, last] = [words[0], words.at(-1)];
    if (!first || !last) return { range, changes: [] };
    const marked = markedAt(state, words);
    // Each line gets marks of its own.
    const overLines = marked.filter((each) => isOverLines(state, each));
    const changes = state.changes(
      words.every((each) => isMarked(state, each))
        ? take(state, words, marked)
        : [...take(state, words, overLines), ...words.flatMap((each) => put(state, each))],
    );
    // With several lines the marks between them are selected, and so are those at both ends.
    const side = words.length > 1 ? -1 : 1;
    const [from, to] = [changes.mapPos(first.from, side), changes.mapPos(last.to, -side)];
    const uncrossed = uncross(state, { from: first.from, to: last.to }, changes, mark);
    if (!uncrossed) return { range: EditorSelection.range(from, to), changes };
    const { placeOf } = uncrossed;
    return {
      range: EditorSelection.range(placeOf(from), placeOf(to)),
      changes: uncrossed.changes,
    };
  }

  /** Whether the lines of some words read as before, and no sign in them has become a mark. */
  function isReadAlike(state: EditorState, { from, to }: Words, spec: ChangeSpec): boolean {
    const [start, end] = [state.doc.lineAt(from).from, state.doc.lineAt(to).to];
    const before = seenText(state, start, end);
    if (!/\*|~~|==|`/.test(before)) return true;
    const changes = state.changes(spec);
    const after = withSelectionRead(state.update({ changes, filter: false }).state);
    return seenText(after, changes.mapPos(start, -1), changes.mapPos(end, 1)) === before;
  }

  /** The words without those that have the mark's sign as text, such as "네~~!". */
  function withoutSigns(state: EditorState, { from, to }: Words): readonly Words[] {
    const words = state.sliceDoc(from, to).replace(/\S+/g, (word, index: number) => {
      const start = from + index;
      const hasSign = seenText(state, start, start + word.length).includes(sign);
      return hasSign ? '\n'.repeat(word.length) : word;
    });
    return Array.from(words.matchAll(/[^\n]+/g)).flatMap(({ 0: { length }, index }) =>
      selectedWords(state, { from: from + index, to: from + index + length }),
    );
  }

  /** Signs that the user wrote stay text: words that they would part have no mark. */
  const toggle: RangeEdit = (state, range) => {
    if (range.empty) return toggleAt(state, range.head);
    const words = selectedWords(state, range);
    const tried = (tries: readonly Words[]) => {
      const edit = toggleWords(state, range, tries);
      const isSound =
        isReadAlike(state, range, edit.changes) || tries.every((each) => isMarked(state, each));
      return isSound ? edit : null;
    };
    return (
      tried(words) ??
      tried(words.flatMap((each) => withoutSigns(state, each))) ?? { range, changes: [] }
    );
  };

  /** Underscores mark like stars, but not amid a word: where the selection touches some, stars take their place first. */
  return (state, range) => {
    const underscores = marksIn(state, range.from, range.to).filter(
      ({ opening }) => opening.startsWith('_') && opening.length === size && mark.startsWith('*'),
    );
    if (underscores.length === 0) return toggle(state, range);
    const stars = state.changes(
      underscores.flatMap(({ from, start, end, to }) => [
        { from, to: start, insert: mark },
        { from: end, to, insert: mark },
      ]),
    );
    const starred = withSelectionRead(state.update({ changes: stars, filter: false }).state);
    const edit = toggle(starred, range);
    return { range: edit.range, changes: stars.compose(starred.changes(edit.changes)) };
  };
}
