import {
  EditorSelection,
  EditorState,
  type Extension,
  Text,
  type Transaction,
  type TransactionSpec,
} from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { continuedSigns, textStart, wordsStart } from '../lists/list-items';
import { codeAt, isInCode } from '../markdown';
import { isMarks } from '../marks/read-marks';
import { looksLikeFence } from './code-lines';
import { isDropped, putText, type PutText } from './put-text';
import { quotesOf, unquoted } from './quoted-lines';

/** Whether a line is more than a paragraph's: an item, a heading, a quote, a table's row, a rule or a fence. */
function isMarked(text: string): boolean {
  const signs = text.slice(0, textStart({ from: 0, text }));
  return !isBlank(signs) || /^\s*(?:\||-{3})/.test(text) || looksLikeFence(text);
}

/**
 * A block of code that is pasted behind a first fence comes above it, or the backticks of both would be one. It takes the place
 * of a fence that was only begun.
 */
function fencedAbove({ startState }: Transaction, put: PutText): TransactionSpec | null {
  const { doc, lineBreak } = startState;
  const line = doc.lineAt(put.from);
  const code = codeAt(startState, line.to);
  const isOpening = code && code.from >= line.from && put.from === line.to && put.from === put.to;
  if (!isOpening || put.text.lines < 2 || !looksLikeFence(put.text.line(1).text)) return null;
  const isBegun = code.getChildren('CodeMark').length === 1;
  const from = put.start - (line.to - code.from);
  // It stays in the quote or the item.
  const lead = lineBreak + continuedSigns(doc.sliceString(line.from, code.from));
  const text = put.text.toJSON().join(lead);
  const rest = isBegun ? '' : lead + doc.sliceString(code.from, line.to);
  return {
    changes: { from, to: put.end, insert: text + rest },
    selection: { anchor: from + text.length },
    sequential: true,
  };
}

const rowStart = /^[\s>]*\|/;

/** Whether it comes into a cell of a table: what is put behind a row, or before it, does not. */
function isInCell({ doc }: EditorState, { from, to }: PutText): boolean {
  const before = doc.sliceString(doc.lineAt(from).from, from);
  return rowStart.test(before) && doc.sliceString(to, doc.lineAt(to).to).includes('|');
}

const inOneLine = (text: Text): Text => {
  const lines = text.toJSON().filter((line) => !isBlank(line));
  return Text.of([lines.map((line) => line.trim()).join(' ')]);
};

/** Lines with the signs of the quote between whose lines they come: they would part it. */
function inQuoteOf(above: string, below: string, lines: readonly string[]): readonly string[] {
  const quotes = Math.min(quotesOf(above), quotesOf(below));
  return lines.map((line) => '> '.repeat(Math.max(0, quotes - quotesOf(line))) + line);
}

/** Whether whole lines were picked up and dropped. Plain ones are words without their line break. */
function isWholeDrop({ startState: { doc, selection } }: Transaction, { text }: PutText): boolean {
  const { from, to, empty } = selection.main;
  if (empty || doc.lineAt(from).from !== from) return false;
  const isItem = isMarked(text.line(1).text) && doc.lineAt(to).to === to;
  return isItem || text.line(text.lines).length === 0;
}

/** Lines that are dropped between two of a quote belong to it. Null for anything else. */
function putBetween(tr: Transaction, put: PutText): TransactionSpec | null {
  const { newDoc, startState: state } = tr;
  const { from, number } = newDoc.lineAt(put.start);
  const isLine = isWholeDrop(tr, put) && put.text.line(put.text.lines).length === 0;
  const isBetween = isDropped(tr) && isLine && from === put.start && number > 1;
  if (!isBetween || isInCode(state, put.from)) return null;
  const [above, below] = [newDoc.line(number - 1), newDoc.lineAt(put.end)];
  const lines = inQuoteOf(above.text, below.text, put.text.toJSON().slice(0, -1));
  const insert = [...lines, ''].join(state.lineBreak);
  if (insert === put.text.toString()) return null;
  return {
    changes: { from, to: put.end, insert },
    selection: EditorSelection.range(from, from + insert.length),
    sequential: true,
  };
}

/** Whether lines come amid an item or a heading, which ends with its line: what is behind the place would be none any more. */
function partsItem(state: EditorState, { from, text }: PutText): boolean {
  const line = state.doc.lineAt(from);
  const quotes = /^[\s>]*/.exec(line.text)?.[0].length ?? 0;
  const isItem = textStart(line) > line.from + quotes && !isInCode(state, from);
  return isItem && text.lines > 1 && line.from < from && !isBlank(state.sliceDoc(from, line.to));
}

/** Whether the selection touches the line of a place. */
function isOwnLine({ doc, selection }: EditorState, place: number): boolean {
  const { from, to } = doc.lineAt(place);
  return selection.main.from <= to && selection.main.to >= from;
}

/**
 * Whole lines that are dropped amid another go below it, and so do rows that come into a cell. Null for anything else: a cell
 * takes plain lines.
 */
function putBelow(tr: Transaction, put: PutText, isCell: boolean): TransactionSpec | null {
  const { startState: state, newDoc } = tr;
  const { doc, lineBreak } = state;
  const isDrop = isDropped(tr);
  const isLine = put.text.line(put.text.lines).length === 0;
  const line = doc.lineAt(put.from);
  const [first = ''] = put.text.toJSON();
  const isParted = isDrop && partsItem(state, put);
  const isAmid = isParted || (isDrop && isWholeDrop(tr, put) && line.from < put.from);
  const isRow = rowStart.test(first) && (put.text.lines > 1 || /\|.*\|\s*$/.test(first));
  if (!(isAmid && (!isCell || isMarked(first))) && !(isCell && isRow)) return null;
  const { to, number } = newDoc.lineAt(put.end);
  const own = put.text.toJSON().slice(Number(isParted && first === ''), isLine ? -1 : undefined);
  const next = number < newDoc.lines ? newDoc.line(number + 1).text : '';
  const isCode = isInCode(state, put.from);
  const lines = (isCode ? own : inQuoteOf(line.text, next, own)).join(lineBreak);
  const end = to - put.text.length + lineBreak.length + lines.length;
  return {
    changes: [
      { from: put.start, to: put.end },
      { from: to, insert: lineBreak + lines },
    ],
    selection: EditorSelection.range(isDrop ? end - lines.length : end, end),
    sequential: true,
  };
}

/**
 * What is pasted or dropped amid a text stays the items, headings and code that it was, and so does what it pushes on: joined
 * in one line with other words, it would be none any more. It goes as deep as the line there, and into its quote. Items take
 * the place of an empty one: it would have two markers.
 */
export const pastedLines: Extension = EditorState.transactionFilter.of((tr) => {
  const { doc, lineBreak } = tr.startState;
  const put = putText(tr);
  if (!put || tr.isUserEvent('input.type')) return tr;
  const isPasted = tr.isUserEvent('input.paste');
  // Below its own line it stands already.
  const isThere = tr.isUserEvent('move.drop') && isOwnLine(tr.startState, put.from);
  if (isThere && partsItem(tr.startState, put)) return [];
  const isCell = isInCell(tr.startState, put) && !isInCode(tr.startState, put.from);
  const below = putBelow(tr, put, isCell) ?? putBetween(tr, put);
  if (below) return [tr, below];
  const { from, to, start, end } = put;
  const pasted = isCell && put.text.lines > 1 ? inOneLine(put.text) : put.text;
  const fenced = isPasted ? fencedAbove(tr, put) : null;
  if (fenced) return [tr, fenced];
  // Behind the last fence the code is over.
  const code = codeAt(tr.startState, from);
  if (code && (from < code.to || code.getChildren('CodeMark').length === 1)) return tr;

  const before = doc.sliceString(doc.lineAt(from).from, from);
  const behind = doc.sliceString(to, doc.lineAt(to).to);
  const lead = /^[\s>]*/.exec(before)?.[0] ?? '';
  const quotes = quotesOf(before);
  // A sign amid words, as in ">= 5", begins no quote.
  const isAmid = pasted.lines === 1 && lead !== before;
  const [first = '', ...others] = pasted
    .toJSON()
    .map((line) => (isAmid ? line : unquoted(line, quotes)));
  const isLine = others.at(-1) === '';
  const isAtWords = !isBlank(before) && textStart({ from: 0, text: before }) === before.length;
  const isInEmptyItem = !isThere && before !== '' && wordsStart(before) === before.length;
  const isItem = isInEmptyItem && wordsStart(first) > 0;
  const isBehindWords = !isItem && others.length > 0 && isMarked(first) && lead !== before;

  const isMoved = isItem || isBehindWords || quotes > 0 || (lead !== '' && isMarked(first));
  // Blanks before plain words part them from those there.
  const depth = isMoved && isMarked(first) ? first.search(/\S/) : 0;
  const lines = others.map((line, index) => {
    // A blank line ends a quote.
    if (isBlank(line)) return quotes > 0 && index < others.length - 1 ? lead.trimEnd() : line;
    return isMoved ? lead + line.slice(Math.min(depth, line.search(/\S/))) : line;
  });
  if (isBehindWords && isLine && isBlank(behind)) lines.pop();
  const written = [first.slice(depth), ...lines].join(lineBreak);

  const last = others.at(-1) ?? first;
  // Signs without words are for those that follow.
  const isFull =
    (isMarked(last) && textStart({ from: 0, text: last }) < last.trimEnd().length) ||
    /-->\s*$/.test(last);
  const isPushed =
    looksLikeFence(others.at(-1) ?? '') ||
    (lead === before && isMarked(behind)) ||
    // The last signs of a mark go with its words.
    (isFull && (lead === before || (others.length > 0 && !isMarks(behind.trim()))));
  const isOneLine = doc.lineAt(from).from === doc.lineAt(to).from;
  // What is pushed on from an item stays one.
  const pushed = before.slice(0, wordsStart(before)) || lead;
  let rest = '';
  if (isBlank(behind)) rest = '';
  else if (isItem) rest = (isLine ? '' : lineBreak) + before;
  else if (isLine && isAtWords) rest = before;
  else if (isLine && isBehindWords && isOneLine) rest = pushed;
  else if (isLine) rest = isBehindWords || quotes > 0 ? lead : '';
  else if (isPushed && (others.length > 0 || isMarked(first))) rest = lineBreak + pushed;

  const place = isItem ? start - before.length + lead.length : start;
  const insert = (isBehindWords ? lineBreak + lead : '') + written;
  if (place === start && insert + rest === put.text.toString()) return tr;
  const head = place + insert.length + (isLine ? rest.length : 0);
  return [
    tr,
    {
      changes: { from: place, to: end, insert: insert + rest },
      selection: EditorSelection.range(isPasted ? head : head - written.length, head),
      sequential: true,
    },
  ];
});
