import { diffLines } from './line-diff';

/** One piece of a text that is replaced by another. */
export interface TextChange {
  readonly from: number;
  readonly to: number;
  readonly insert: string;
}

/** The one piece in which two texts differ, as a change of the first. A cursor beside it keeps its place. */
export function smallestChange(before: string, after: string): TextChange {
  const shorter = Math.min(before.length, after.length);
  let from = 0;
  while (from < shorter && before.charCodeAt(from) === after.charCodeAt(from)) from++;
  let to = before.length;
  let end = after.length;
  while (to > from && end > from && before.charCodeAt(to - 1) === after.charCodeAt(end - 1)) {
    to--;
    end--;
  }
  return { from, to, insert: after.slice(from, end) };
}

export const changedText = (text: string, { from, to, insert }: TextChange): string =>
  text.slice(0, from) + insert + text.slice(to);

/** Like `smallestChange`, for whole lines. */
function changedLines(before: string, after: string): TextChange {
  const { from, to, insert } = smallestChange(before, after);
  // A new line can begin like the next one. A cursor there must not end up in the new line.
  const start = before.slice(0, from).lastIndexOf('\n') + 1;
  const lineEnd = before.indexOf('\n', to);
  const end = lineEnd < 0 ? before.length : lineEnd;
  const [head, tail] = [before.slice(start, from), before.slice(to, end)];
  return { from: start, to: end, insert: head + insert + tail };
}

/** Stands for a line end among words. */
const lineEnd = '\0';
const wordsOf = (text: string): string =>
  text.replaceAll('\n', lineEnd).replace(/(?<=[^\s\0])(?=[\s\0])/g, '\n');

/** The pieces in which changed lines differ, word by word: a cursor between them keeps its place. */
function wordChanges(before: string, after: string): TextChange[] {
  if (before === after) return [];
  if (before === '' || after === '' || `${before}${after}`.includes(lineEnd)) {
    return [smallestChange(before, after)];
  }
  const changes: TextChange[] = [];
  let from = 0;
  let removed = '';
  let added = '';
  const close = () => {
    const piece = smallestChange(removed, added);
    const isChange = removed !== added;
    if (isChange) changes.push({ ...piece, from: from + piece.from, to: from + piece.to });
    from += removed.length;
    [removed, added] = ['', ''];
  };
  for (const { kind, text } of diffLines(wordsOf(before), wordsOf(after))) {
    if (kind === '=') close();
    if (kind === '=') from += text.length;
    if (kind === '-') removed += text;
    if (kind === '+') added += text.replaceAll(lineEnd, '\n');
  }
  close();
  return changes;
}

/** Of a piece that stands whole in what takes its place, only what is new around it. */
function withoutKept(text: string, change: TextChange): TextChange[] {
  const { from, to, insert } = change;
  const kept = text.slice(from, to);
  const at = kept === '' ? -1 : insert.indexOf(kept);
  if (at < 0) return [change];
  return [
    { from, to: from, insert: insert.slice(0, at) },
    { from: to, to, insert: insert.slice(at + kept.length) },
  ].filter((piece) => piece.insert !== '');
}

/** Each piece in which two texts differ, line by line and in order, as changes of the first. */
export function textChanges(before: string, after: string): TextChange[] {
  const { from: start, to: end, insert } = changedLines(before, after);
  const changes: TextChange[] = [];
  let from = start;
  let removed = '';
  let added = '';
  const close = () => {
    const next = from + removed.length;
    if (next > end) {
      // The last line has no line end behind it. What changes there takes the one before it.
      const before = from === start ? '' : '\n';
      from -= before.length;
      removed = (before + removed).slice(0, -1);
      added = (before + added).slice(0, -1);
    }
    for (const piece of wordChanges(removed, added)) {
      changes.push({ ...piece, from: from + piece.from, to: from + piece.to });
    }
    [from, removed, added] = [next, '', ''];
  };
  // Both end alike, so that all lines before have a line end.
  const lines = diffLines(`${before.slice(start, end)}\n\0`, `${insert}\n\0`);
  for (const { kind, text } of lines.slice(0, -1)) {
    if (kind === '=') close();
    if (kind !== '+') removed += `${text}\n`;
    if (kind !== '-') added += `${text}\n`;
    if (kind === '=') [from, removed, added] = [from + removed.length, '', ''];
  }
  close();
  return changes.flatMap((change) => withoutKept(before, change));
}
