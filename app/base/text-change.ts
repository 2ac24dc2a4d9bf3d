import { diffLists } from './line-diff';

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

/** What turns the pieces of one text into those of another; `read` says what changed where pieces differ. */
function changesIn(
  before: readonly string[],
  after: readonly string[],
  read: (removed: string, added: string) => readonly TextChange[],
): TextChange[] {
  const changes: TextChange[] = [];
  let [from, removed, added] = [0, '', ''];
  const close = () => {
    for (const piece of removed === added ? [] : read(removed, added)) {
      changes.push({ ...piece, from: from + piece.from, to: from + piece.to });
    }
    from += removed.length;
    [removed, added] = ['', ''];
  };
  for (const { kind, text } of diffLists(before, after)) {
    if (kind === '-') removed += text;
    if (kind === '+') added += text;
    if (kind !== '=') continue;
    close();
    from += text.length;
  }
  close();
  return changes;
}

/** Each line with the line end before it: what comes in below a line leaves a cursor at its end alone. */
const linesOf = (text: string): readonly string[] => text.split(/(?=\n)/);
/** Words and the blanks between them. The box of a quest is a word, ticked or not. */
const wordsOf = (text: string): readonly string[] => text.match(/\[.\]|\s+|\S+/g) ?? [];

/** Each piece in which two texts differ, by lines and then by their words, in order and as changes of the first. */
export const textChanges = (before: string, after: string): TextChange[] =>
  changesIn(linesOf(before), linesOf(after), (line, now) =>
    changesIn(wordsOf(line), wordsOf(now), (word, form) => [smallestChange(word, form)]),
  );
