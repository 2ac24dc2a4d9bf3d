import { type EditorState, StateEffect, StateField, type Transaction } from '@codemirror/state';

import { diffHunks, hunkMarkers, type DiffHunk, type LineMark } from '~/base/line-diff';

interface ChangeState {
  /** The text that the last version has; null when there is nothing to compare with. */
  readonly base: string | null;
  readonly hunks: readonly DiffHunk[];
  /** By line number. */
  readonly kinds: ReadonlyMap<number, LineMark>;
  /** The index of the hunk that is shown below its lines. */
  readonly peek: number | null;
}

export const setChangeBase = StateEffect.define<string | null>();
/** Shows a hunk by its index; null closes it. */
export const setPeek = StateEffect.define<number | null>();

const noChanges: ChangeState = { base: null, hunks: [], kinds: new Map(), peek: null };

/** The number of the line in which all that a transaction changes lies; null when there are several. */
function changedLine({ changes, startState: { doc }, newDoc }: Transaction): number | null {
  const lines = new Set<number>();
  changes.iterChangedRanges((from, to) => {
    lines.add(doc.lineAt(from).number).add(doc.lineAt(to).number);
  });
  const [line = null] = lines;
  return lines.size === 1 && doc.lines === newDoc.lines ? line : null;
}

/**
 * The hunks after typing in one line, as far as they can be told without comparing the whole text, which
 * takes too long for every key; else null.
 */
function hunksAfterTyping(
  hunks: readonly DiffHunk[],
  transaction: Transaction,
): readonly DiffHunk[] | null {
  const { startState, newDoc } = transaction;
  const line = changedLine(transaction);
  if (line === null || startState.doc.length === 0 || newDoc.length === 0) return null;
  const old = startState.doc.line(line).text;
  const written = newDoc.line(line).text;
  if (written === old) return hunks;
  const next = hunks.findIndex(({ from, count }) => from + count >= line);
  const { from = Infinity, count = 0, removed = [] } = hunks[next] ?? {};
  if (from <= line && line < from + count) return removed.includes(written) ? null : hunks;
  if (from <= line + 1) return null;
  const own = { from: line, count: 1, removed: [old] };
  return hunks.toSpliced(next < 0 ? hunks.length : next, 0, own);
}

/** How the text differs from the last version. */
export const changeState = StateField.define<ChangeState>({
  create: () => noChanges,
  update(before, transaction) {
    const { docChanged, effects, newDoc } = transaction;
    let { base, peek } = before;
    if (docChanged) peek = null;
    for (const effect of effects) {
      if (effect.is(setChangeBase)) base = effect.value;
      if (effect.is(setPeek)) peek = effect.value;
    }
    if (!docChanged && base === before.base)
      return peek === before.peek ? before : { ...before, peek };
    const typed = base === before.base ? hunksAfterTyping(before.hunks, transaction) : null;
    const hunks = base === null ? [] : (typed ?? diffHunks(base, newDoc.toString()));
    if (peek !== null && peek >= hunks.length) peek = null;
    return { base, hunks, kinds: hunks === before.hunks ? before.kinds : hunkMarkers(hunks), peek };
  },
});

/** The index of the hunk that is marked at a line, or null. */
export function hunkAt({ hunks }: ChangeState, line: number): number | null {
  const index = hunks.findIndex(({ from, count }) =>
    count > 0 ? line >= from && line < from + count : line === Math.max(from - 1, 1),
  );
  return index < 0 ? null : index;
}

/** How many lines were added, changed and removed since the last version. */
export function changedLines(state: EditorState): Record<'added' | 'changed' | 'removed', number> {
  const total = { added: 0, changed: 0, removed: 0 };
  for (const { count, removed } of state.field(changeState, false)?.hunks ?? []) {
    const changed = Math.min(count, removed.length);
    total.changed += changed;
    total.added += count - changed;
    total.removed += removed.length - changed;
  }
  return total;
}
