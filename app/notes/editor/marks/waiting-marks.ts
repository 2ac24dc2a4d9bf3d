import { syntaxTree } from '@codemirror/language';
import {
  type EditorState,
  type StateCommand,
  StateEffect,
  StateField,
  type Transaction,
} from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { looksLikeFence } from '../blocks/code-lines';
import type { Span } from './marked-spans';
import { markPlace } from './selected-words';

export const setWaiting = StateEffect.define<readonly Span[] | null>({
  map: (spans, changes) =>
    // The kit has places of the new text looked up in the old one, where nothing changes.
    changes.empty || !spans
      ? spans
      : spans.map((span) => ({
          ...span,
          from: changes.mapPos(span.from, -1),
          to: changes.mapPos(span.to, 1),
        })),
});

/** What was marked where the cursor is, and went: what is written there next is marked as well. */
export const waitingMarks = StateField.define<readonly Span[] | null>({
  create: () => [],
  update(spans, { effects, docChanged, selection }) {
    const set = effects.find((effect) => effect.is(setWaiting));
    if (set) return set.value;
    return spans && (docChanged || selection) ? [] : spans;
  },
});

const waitingAt = (state: EditorState) => state.field(waitingMarks, false) ?? [];

/** Whether what is written next is marked as those words were that went before it. */
export const awaitsWords = (state: EditorState): boolean => waitingAt(state).length > 0;

/**
 * What waits for a change by the user. Who only takes a blank away goes back among words, and not into an empty mark. A star that
 * is written behind bold words would part these from theirs.
 */
export function waitingFor(tr: Transaction): readonly Span[] {
  const { doc } = tr.startState;
  const { head } = tr.newSelection.main;
  const isStar = tr.isUserEvent('input.type') && tr.newDoc.sliceString(head - 1, head) === '*';
  const hasWords = ({ from, to }: Span) => !isBlank(doc.sliceString(from, to));
  const waiting = waitingAt(tr.startState);
  if (tr.isUserEvent('delete')) return waiting.filter(hasWords);
  if (!tr.isUserEvent('input')) return [];
  return waiting.filter((span) => !(isStar && span.opening.includes('*') && hasWords(span)));
}

/**
 * Ends a mark that waits for words at the cursor. Where two of it would open a fence, and make code of all below, it lets it wait;
 * so it does beside others that wait already. False anywhere else: marks may stand there.
 */
export function toggleWaiting(
  { state, dispatch }: Parameters<StateCommand>[0],
  mark: string,
): boolean {
  const { main, ranges } = state.selection;
  const at = main.empty && ranges.length === 1 ? markPlace(state, main.head, mark) : null;
  if (state.readOnly || at === null) return false;
  const waiting = waitingAt(state);
  const others = waiting.filter(({ opening }) => opening !== mark);
  const { from, to } = state.doc.lineAt(at);
  const after = state.sliceDoc(at, to);
  const isFence =
    !after.startsWith(mark) && looksLikeFence(state.sliceDoc(from, at) + mark + mark + after);
  const isInTag = syntaxTree(state).resolve(at, -1).name === 'Tag';
  if (waiting.length === 0 && !isFence && !isInTag) return false;
  const span = { from: at, to: at, opening: mark, closing: mark, holds: true, isWhole: true };
  const effects = setWaiting.of(others.length < waiting.length ? others : [...others, span]);
  dispatch(state.update({ selection: { anchor: at }, effects }));
  return true;
}

/** For a command that wants to know what the kit would do: marks are paired once it is done. */
export const withLooseMarks = (state: EditorState): EditorState =>
  state.update({ effects: setWaiting.of(null) }).state;
