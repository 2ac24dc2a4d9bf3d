import { EditorState, type Extension, StateField, type Text, Transaction } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { isInCode } from '../markdown';
import { emptyMarksAt } from './empty-marks';
import { madeMarks } from './made-marks';
import { isCode, isName, isSameMark, type Span, takeApart, writeMarks } from './marked-spans';
import { isMarks, type Marked, marksAtEnds, marksBeside } from './read-marks';
import { setWaiting, waitingFor, waitingMarks } from './waiting-marks';

/** Whether the user has just written a sign: with a blank behind it, as in "5 * 3", it is none that marks words. */
const hasWrittenSign = StateField.define<boolean>({
  create: () => false,
  update(was, tr) {
    if (!tr.docChanged) return was && !tr.selection;
    const { head } = tr.newSelection.main;
    return tr.isUserEvent('input.type') && /^[*~=_]$/.test(tr.newDoc.sliceString(head - 1, head));
  },
});

/** A piece of text that is replaced, and where what takes its place will stand. */
interface Piece {
  readonly from: number;
  readonly to: number;
  readonly start: number;
  readonly end: number;
  readonly hasLines: boolean;
  readonly hasWords: boolean;
  /** What is marked in what is pasted or dropped. */
  readonly brought: readonly Marked[];
}

const written = /^(?:input(?:\.type|\.paste|\.drop)?|delete\b.*|move\.drop)$/;

/** Whether words or blanks are put in. In the place of a mark they are no other one: who means that puts signs there, or nothing. */
const hasWords = (inserted: Text): boolean => /[\p{L}\p{N}\s]/u.test(inserted.toString());

/** Whether marks may lose their partner or their words by this. Most keys touch none, and are quick to tell. */
function mayPart({ startState: state, changes }: Transaction, isBrought: boolean): boolean {
  let may = false;
  changes.iterChanges((from, to, _start, _end, inserted) => {
    const line = state.doc.lineAt(from);
    const isPlain = to <= line.to && !/[*~=_`[]/.test(line.text);
    // Who takes signs away sees them and means these: a second press for one that went along would take a letter.
    const isSign = isMarks(state.sliceDoc(from, to)) && (from === to || !hasWords(inserted));
    // A blank between a mark and its words parts them, and a letter beside underscores makes signs of these.
    const parted = isBlank(inserted.toString()) ? /[*~=_]/ : /_/;
    const isBeside =
      !state.field(hasWrittenSign) && parted.test(state.sliceDoc(Math.max(0, from - 1), to + 1));
    may ||= !isPlain && !isSign;
    may ||= inserted.length > 0 && (inserted.lines > 1 || isBrought || isBeside);
  });
  return may;
}

/** What the user replaces; nothing when no mark can lose its partner by that. */
function replacedPieces(tr: Transaction): readonly Piece[] {
  const { startState: state, changes } = tr;
  const { head } = state.selection.main;
  const event = tr.annotation(Transaction.userEvent) ?? '';
  const isLoose = state.field(waitingMarks) === null;
  // An input method that has begun to compose counts on the text as it is.
  if (isLoose || !written.test(event) || isInCode(state, head)) return [];
  const isBrought = /paste|drop/.test(event);
  if (waitingFor(tr).length === 0 && !mayPart(tr, isBrought)) return [];
  const pieces: Piece[] = [];
  changes.iterChanges((from, to, start, end, inserted) => {
    const brought = isBrought ? marksAtEnds(inserted, start) : [];
    pieces.push({
      from,
      to,
      start,
      end,
      hasLines: inserted.lines > 1,
      hasWords: hasWords(inserted),
      brought,
    });
  });
  return pieces;
}

/** The marks that a change touches, as far as they are still there, and the words that are to have them. */
interface Touched {
  readonly marks: { readonly from: number; readonly to: number }[];
  readonly spans: Span[];
}

/** Whether the user changes one mark alone, or leaves a part of one when all else goes. */
function isEdited({ from, start, end, to }: Marked, piece: Piece): boolean {
  const cuts = (at: number) => (at > from && at < start) || (at > end && at < to);
  const isCut = cuts(piece.from) || cuts(piece.to);
  const isRest = (piece.from <= from && piece.to >= end) || (piece.from <= start && piece.to >= to);
  const isWithin =
    (piece.from >= from && piece.to <= start) || (piece.from >= end && piece.to <= to);
  return isWithin ? isCut || (piece.to > piece.from && !piece.hasWords) : isCut && isRest;
}

function touchedBy(tr: Transaction, replaced: readonly Piece[]): Touched {
  const { startState: state, changes, newDoc, newSelection } = tr;
  const { doc } = state;
  const waiting = waitingFor(tr);
  const isAwaited = emptyMarksAt(state, state.selection.main.head) !== null;
  const found = new Map<string, Marked>();
  for (const { from, to } of [...replaced, ...waiting]) {
    for (const each of marksBeside(state, from, to, isAwaited))
      found.set(`${each.from} ${each.to}`, each);
  }
  const beside = [...found.values()];
  // Amid code, and in a name, marks are text, unless they end the code as well.
  const isText = ({ from, brought }: Piece) =>
    beside.some(
      (each) =>
        (isCode(each) || isName(each)) &&
        each.start <= from &&
        each.end >= from &&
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
    const under = pieces.find((piece) => piece.from < start && piece.to >= start);
    const first = under?.end ?? changes.mapPos(start, -1);
    const last = over && !goesOn ? over.start : (over?.end ?? changes.mapPos(end, 1));
    const breaks = pieces.filter(
      (piece) =>
        piece.start >= first &&
        piece.end <= last &&
        // Words that bring the same marks are marked as they came.
        (piece.hasLines || piece.brought.some((other) => isSameMark(other, each))),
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
    keep(each, isWhole);
  }
  for (const { from, to, ...each } of waiting) {
    keep({ ...each, from, start: from, end: to, to }, true);
  }
  const { marks, spans } = takeApart(pieces.flatMap(({ brought }) => brought));
  return { marks: [...touched.marks, ...marks], spans: [...touched.spans, ...spans] };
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
  const { anchor, head, empty } = tr.newSelection.main;
  const cursor = empty ? head : null;
  const { changes, placeOf, waiting } = writeMarks(tr.newDoc, marks, spans, cursor);
  // The cursor may have to go back among the words though their marks stand where they should.
  if (!changes && waitingFor(tr).length === 0) return tr;
  const selection = { anchor: placeOf(anchor), head: placeOf(head) };
  return [
    tr,
    { changes: changes ?? [], selection, effects: setWaiting.of(waiting), sequential: true },
  ];
});

export const keptMarks: Extension = [madeMarks, waitingMarks, hasWrittenSign, keepPairs];
