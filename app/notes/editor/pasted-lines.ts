import { EditorSelection, EditorState, type Extension, Text } from '@codemirror/state';

import { isBlank } from '~/grammar/lines';

import { wordsStart } from './list-items';
import { isInCode } from './markdown';
import { textStart } from './selected-words';

const fence = /^\s*(?:`{3}|~{3})/;

/** Whether a line is more than a paragraph's: an item, a heading, a quote, a table's row or a fence. */
function isMarked(text: string): boolean {
  const signs = text.slice(0, textStart(Text.of([text]).line(1)));
  return !isBlank(signs) || /^\s*\|/.test(text) || fence.test(text);
}

/**
 * What is pasted or dropped amid a text stays the items, headings and code that it was, and so does what it pushes on: joined
 * in one line with other words, it would be none any more. It goes as deep as the line there, and into its quote. Items take
 * the place of an empty one: it would have two markers.
 */
export const pastedLines: Extension = EditorState.transactionFilter.of((tr) => {
  const { doc, selection, lineBreak } = tr.startState;
  const isPasted = tr.isUserEvent('input.paste');
  if (!isPasted && !tr.isUserEvent('input.drop') && !tr.isUserEvent('move.drop')) return tr;
  let pasted = Text.empty;
  let [from, to, start, end] = [0, 0, 0, 0];
  tr.changes.iterChanges((...[fromA, toA, fromB, toB, inserted]) => {
    if (inserted.length > 0) [from, to, start, end, pasted] = [fromA, toA, fromB, toB, inserted];
  });
  if (selection.ranges.length > 1 || pasted.length === 0 || isInCode(tr.startState, from))
    return tr;

  const before = doc.sliceString(doc.lineAt(from).from, from);
  const behind = doc.sliceString(to, doc.lineAt(to).to);
  const [first = '', ...others] = pasted.toJSON();
  const isLine = others.at(-1) === '';
  const lead = /^[\s>]*/.exec(before)?.[0] ?? '';
  const isInEmptyItem = before !== '' && wordsStart(before) === before.length;
  const isItem = isInEmptyItem && wordsStart(first) > 0;
  const isBehindWords = !isItem && others.length > 0 && isMarked(first) && lead !== before;

  const isMoved = isItem || isBehindWords || (lead !== '' && isMarked(first));
  const depth = isMoved ? first.search(/\S/) : 0;
  const lines = others.map((line) =>
    isBlank(line) || !isMoved ? line : lead + line.slice(Math.min(depth, line.search(/\S/))),
  );
  if (isBehindWords && isLine && isBlank(behind)) lines.pop();
  const written = [first.slice(depth), ...lines].join(lineBreak);

  const isPushed = fence.test(others.at(-1) ?? '') || (lead === before && isMarked(behind));
  let rest = '';
  if (isBlank(behind)) rest = '';
  else if (isItem) rest = (isLine ? '' : lineBreak) + before;
  else if (isLine) rest = isBehindWords ? lead : '';
  else if (isPushed && (others.length > 0 || isMarked(first))) rest = lineBreak + lead;

  const place = isItem ? start - before.length + lead.length : start;
  const insert = (isBehindWords ? lineBreak + lead : '') + written;
  if (place === start && insert + rest === pasted.toString()) return tr;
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
