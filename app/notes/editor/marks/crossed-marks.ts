import type { ChangeSet, EditorState } from '@codemirror/state';

import { takeApart, writeMarks } from './marked-spans';
import { marksIn } from './read-marks';
import type { Words } from './selected-words';

interface Uncrossed {
  readonly changes: ChangeSet;
  /** Where a place of the changed text is then. */
  placeOf(at: number): number;
}

/**
 * Brings marks into each other that cross once some words got or lost one: "~~a **b~~ c**" marks nothing. Null where none do.
 */
export function uncross(
  state: EditorState,
  { from, to }: Words,
  changes: ChangeSet,
  mark: string,
): Uncrossed | null {
  const { doc } = state;
  const after = changes.apply(doc);
  const read = marksIn(state, doc.lineAt(from).from, doc.lineAt(to).to);
  const others = read.filter(({ opening }) => opening !== mark);
  // What begins with one of a kind ends with the next.
  const own = read
    .filter(({ opening }) => opening === mark)
    .flatMap((each) => [each.from, each.end])
    .filter((at) => changes.mapPos(at + mark.length, -1) - changes.mapPos(at, 1) === mark.length)
    .map((at) => changes.mapPos(at, 1));
  changes.iterChanges((_from, _to, start, end) => {
    for (let at = start; at < end; at += mark.length) own.push(at);
  });
  if (others.length === 0 || own.length % 2 === 1) return null;
  own.sort((one, other) => one - other);
  const found = [
    ...others.map((each) => ({
      ...each,
      from: changes.mapPos(each.from, 1),
      start: changes.mapPos(each.start, -1),
      end: changes.mapPos(each.end, 1),
      to: changes.mapPos(each.to, -1),
    })),
    ...own.flatMap((start, index) => {
      const end = own[index + 1];
      if (index % 2 === 1 || end === undefined) return [];
      const inner = { from: start, start: start + mark.length, end, to: end + mark.length };
      return [{ ...inner, opening: mark, closing: mark }];
    }),
  ].sort((one, other) => one.from - other.from);
  const { marks, spans } = takeApart(found);
  const written = writeMarks(after, marks, spans);
  if (!written.changes) return null;
  return {
    changes: changes.compose(state.update({ changes }).state.changes(written.changes)),
    placeOf: written.placeOf,
  };
}
