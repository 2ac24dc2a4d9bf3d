import {
  ChangeSet,
  EditorState,
  type Extension,
  StateEffect,
  type StateCommand,
  StateField,
  Transaction,
} from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { isInCode } from './markdown';
import {
  isCode,
  isName,
  joinSpans,
  type Mark,
  nestMarks,
  readableMarks,
  type Span,
} from './marked-spans';
import { isMarks, type Marked, marksAtEnds, marksBeside } from './read-marks';
import { beforeSyllable } from './replaced-selection';
import { textStart } from './selected-words';

interface KeptSpan extends Span {
  /** Whether the user left both marks alone. */
  readonly isWhole: boolean;
}

const setWaiting = StateEffect.define<readonly KeptSpan[] | null>({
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
const waitingMarks = StateField.define<readonly KeptSpan[] | null>({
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

/** Ends a mark that waits for words. False when none of this kind does. */
export function endWaiting(
  { state, dispatch }: Parameters<StateCommand>[0],
  mark: string,
): boolean {
  const others = waitingAt(state).filter(({ opening }) => opening !== mark);
  if (others.length === waitingAt(state).length) return false;
  dispatch(state.update({ effects: setWaiting.of(others) }));
  return true;
}

/** For a command that wants to know what the kit would do: marks are paired once it is done. */
export const withLooseMarks = (state: EditorState): EditorState =>
  state.update({ effects: setWaiting.of(null) }).state;

/** A piece of text that is replaced, and where what takes its place will stand. */
interface Piece {
  readonly from: number;
  readonly to: number;
  readonly start: number;
  readonly end: number;
  readonly hasLines: boolean;
  /** What is marked in what is pasted or dropped. */
  readonly brought: readonly Marked[];
}

const written = /^(?:input(?:\.type(?:\.syllable)?|\.paste|\.drop)?|delete\b.*|move\.drop)$/;

/** What the user replaces; nothing when no mark can lose its partner by that. */
function replacedPieces(tr: Transaction): readonly Piece[] {
  const { startState: state, changes } = tr;
  const { head } = state.selection.main;
  const event = tr.annotation(Transaction.userEvent) ?? '';
  const waiting = state.field(waitingMarks);
  // An input method that has begun to compose counts on the text as it is.
  if (!waiting || !written.test(event) || isInCode(state, head)) return [];
  const isBrought = /paste|drop/.test(event);
  const pieces: Piece[] = [];
  let mayPart = waiting.length > 0 && tr.isUserEvent('input');
  changes.iterChanges((from, to, start, end, inserted) => {
    const hasLines = inserted.lines > 1;
    const brought = isBrought ? marksAtEnds(inserted) : [];
    pieces.push({ from, to, start, end, hasLines, brought });
    // Who takes away marks alone means them.
    mayPart ||= !isMarks(state.sliceDoc(from, to)) || hasLines || (isBrought && end > start);
    // A blank between a mark and its words parts them.
    mayPart ||=
      end > start &&
      isBlank(inserted.toString()) &&
      /[*~=_]/.test(state.sliceDoc(Math.max(0, from - 1), to + 1));
  });
  if (!mayPart) return [];
  const cursor = { from: head, to: head, start: head, end: head, hasLines: false, brought: [] };
  return pieces.length > 0 ? pieces : [cursor];
}

/** The marks that a change touches, as far as they are still there, and the words that are to have them. */
interface Touched {
  readonly marks: { readonly from: number; readonly to: number }[];
  readonly spans: KeptSpan[];
}

/** Whether the user changes a mark of its own accord: a part of it alone, or all but a part of it. */
function isEdited({ from, start, end, to }: Marked, piece: Piece): boolean {
  const isPart = [piece.from, piece.to].some(
    (at) => (at > from && at < start) || (at > end && at < to),
  );
  const isRest = (piece.from <= from && piece.to >= end) || (piece.from <= start && piece.to >= to);
  return isPart && (isRest || isMark({ from, start, end, to }, piece));
}

/** Whether a piece lies within one of the marks. */
const isMark = (
  { from, start, end, to }: Pick<Marked, 'from' | 'start' | 'end' | 'to'>,
  piece: Piece,
): boolean => (piece.from >= from && piece.to <= start) || (piece.from >= end && piece.to <= to);

function touchedBy(tr: Transaction, replaced: readonly Piece[]): Touched {
  const { startState: state, changes, newDoc, newSelection } = tr;
  const { doc } = state;
  const waiting = (tr.isUserEvent('input') && state.field(waitingMarks)) || [];
  const found = new Map<string, Marked>();
  for (const { from, to } of [...replaced, ...waiting]) {
    for (const each of marksBeside(state, from, to)) found.set(`${each.from} ${each.to}`, each);
  }
  const beside = [...found.values()];
  // Amid code, and in a name, marks are text, unless they end the code as well.
  const isText = ({ from, brought }: Piece) =>
    beside.some(
      (each) =>
        (isCode(each) || isName(each)) &&
        each.start < from &&
        each.end > from &&
        !brought.some(({ opening }) => opening === each.opening),
    );
  const pieces = replaced.map((piece) => (isText(piece) ? { ...piece, brought: [] } : piece));
  const cursor = newSelection.main.empty ? newSelection.main.head : -1;
  const touched: Touched = { marks: [], spans: [] };

  /** Takes away for now what is left of a mark, and returns whether all of it was. */
  function takeMark(from: number, to: number): boolean {
    const cut = pieces.find((piece) => piece.from < to && piece.to > from);
    const rest = cut ? [[from, cut.from] as const, [cut.to, to] as const] : [[from, to] as const];
    for (const [start, end] of rest) {
      if (start >= end) continue;
      touched.marks.push({ from: changes.mapPos(start, 1), to: changes.mapPos(end, -1) });
    }
    return !cut;
  }

  /** What of the words between two marks is to keep them. */
  function keep(each: Marked, isWhole: boolean): void {
    const { start, end, opening, closing } = each;
    const over = pieces.find((piece) => piece.from < end && piece.to > end);
    // What is written on within a word belongs to it.
    const goesOn = !over || /[^\s*~=_`[][*~=_`[]*$/.test(doc.sliceString(start, over.from));
    const under = pieces.find((piece) => piece.from < start && piece.to > start);
    const first = under?.end ?? changes.mapPos(start, -1);
    const last = over && !goesOn ? over.start : (over?.end ?? changes.mapPos(end, 1));
    const breaks = pieces.filter(
      (piece) =>
        piece.start >= first &&
        piece.end <= last &&
        // Words that bring the same marks are marked as they came.
        (piece.hasLines || piece.brought.some((other) => other.opening === opening)),
    );
    const isSame = newDoc.sliceString(first, last) === doc.sliceString(start, end);
    // Half a name names nothing.
    if (isName(each) && !isSame && (!isWhole || breaks.length > 0)) return;
    const at = pieces.find((piece) => piece.end === cursor && !piece.hasLines);
    const isAmid = at && start <= at.from && (at.from < end || (at.from === end && at.to === end));
    const span = { opening, closing, isWhole: isWhole && breaks.length === 0 };
    let next = first;
    for (const piece of breaks) {
      touched.spans.push({ ...span, from: next, to: piece.start, holds: false });
      next = piece.end;
    }
    if (next > last) return;
    touched.spans.push({ ...span, from: next, to: last, holds: isAmid === true && goesOn });
  }

  for (const each of beside) {
    if (pieces.some((piece) => isEdited(each, piece))) continue;
    const isWhole = [takeMark(each.from, each.start), takeMark(each.end, each.to)].every(Boolean);
    // Who takes a mark alone away means both.
    if (!pieces.some((piece) => piece.to > piece.from && isMark(each, piece))) keep(each, isWhole);
  }
  if (beside.length + waiting.length === 0) return touched;
  for (const { from, to, ...each } of waiting) {
    keep({ ...each, from, start: from, end: to, to }, true);
  }
  for (const { start: at, brought } of pieces) {
    for (const { from, start, end, to, opening, closing } of brought) {
      touched.marks.push({ from: at + from, to: at + start }, { from: at + end, to: at + to });
      const span = { opening, closing, holds: false, isWhole: true };
      touched.spans.push({ ...span, from: at + start, to: at + end });
    }
  }
  return touched;
}

/**
 * Whatever the user takes away or puts in, the words that are left stay marked as they were: marks that lost their partner,
 * that a line break parts or that meet others of their kind are written anew.
 */
const keepPairs = EditorState.transactionFilter.of((tr) => {
  const pieces = replacedPieces(tr);
  if (pieces.length === 0) return tr;
  const { marks, spans } = touchedBy(tr, pieces);
  if (spans.length + marks.length === 0) return tr;
  const { newDoc } = tr;
  const { main } = tr.newSelection;
  const bare = ChangeSet.of(marks, newDoc.length);
  const text = bare.apply(newDoc);
  const cursor = main.empty ? bare.mapPos(main.head) : null;
  const word = tr.isUserEvent(beforeSyllable) ? cursor : null;

  /** Marks stand right at words: beside a blank, or before what makes an item of a line, they mark nothing. */
  function trim(span: KeptSpan): readonly KeptSpan[] {
    const words = text.sliceString(span.from, span.to);
    const isLink = span.closing.startsWith(']');
    const isAwaited = word !== null && span.holds && span.from <= word && span.to >= word;
    const awaited = isAwaited ? word : null;
    if (isBlank(words)) {
      if (awaited !== null) return [{ ...span, from: awaited, to: awaited }];
      // A link waits for another name.
      return span.isWhole && isLink ? [span] : [];
    }
    if (span.isWhole && (isLink || isCode(span))) return [span];
    const start = span.from + words.search(/\S/);
    const from = Math.max(start, textStart(text.lineAt(start)));
    const to = span.from + words.trimEnd().length;
    if (awaited === null) return from < to ? [{ ...span, from, to }] : [];
    return [{ ...span, from: Math.min(from, awaited), to: Math.max(to, awaited) }];
  }

  const wanted = joinSpans(
    spans.map((span) => ({ ...span, from: bare.mapPos(span.from), to: bare.mapPos(span.to) })),
  );
  const back = bare.invertedDesc;
  /** The signs at each place where marks were or are to be. */
  const signsOf = (written: readonly Mark[]) => {
    const signs = new Map(marks.map(({ from }) => [bare.mapPos(from), '']));
    for (const { at, text: sign } of written) signs.set(at, (signs.get(at) ?? '') + sign);
    return signs;
  };
  const writeAnew = (written: readonly Mark[]) =>
    [...signsOf(written)].flatMap(([place, insert]) => {
      const [from, to] = [back.mapPos(place, -1), back.mapPos(place, 1)];
      return newDoc.sliceString(from, to) === insert ? [] : [{ from, to, insert }];
    });
  const nested = nestMarks(wanted, trim);
  // Marks that nobody touched may wait for a blank beside them, but not for one between them.
  const isTight = [...signsOf(nested).values()].some((signs) => signs.includes('****'));
  if (writeAnew(nested).length === 0 && !isTight) return tr;
  const anew = word === null ? readableMarks(text, nested) : nested;
  const changes = writeAnew(anew);
  if (changes.length === 0) return tr;

  const placeOf = (at: number) => {
    const next = anew.findIndex((mark) => mark.at > at || (mark.at === at && !mark.isPassed));
    const before = next < 0 ? anew : anew.slice(0, next);
    return before.reduce((place, mark) => place + mark.text.length, at);
  };
  const selection = {
    anchor: placeOf(bare.mapPos(main.anchor)),
    head: placeOf(bare.mapPos(main.head)),
  };
  const isAmid = ({ from, to }: Span) => cursor !== null && from <= cursor && to >= cursor;
  const waiting = wanted
    .filter((span) => span.holds && span.isWhole && isAmid(span) && !trim(span).some(isAmid))
    .map((span) => ({ ...span, from: placeOf(span.from), to: placeOf(span.to) }));
  return [tr, { changes, selection, effects: setWaiting.of(waiting), sequential: true }];
});

export const keptMarks: Extension = [waitingMarks, keepPairs];
