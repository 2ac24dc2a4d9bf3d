import { ChangeSet, type Text } from '@codemirror/state';

import { type TextChange, textChanges } from '~/base/text-change';

import { newLines, newWords, wordsOf } from './new-lines';

const initialOf = (syllable: string): string => syllable.normalize('NFKD').charAt(0);

/** Whether others only went on with the syllable that they were amid when their text was saved. */
const isSyllableGoneOn = (half: string, text: string): boolean =>
  /^[ㄱ-ㅣ가-힣]$/.test(half) && initialOf(half) === initialOf(text);

/**
 * Whether others took away words that the user may want back. Letters that they took out of a word, or the number of an
 * item, are a part of what they write.
 */
function takesWords(doc: Text, { from, to, insert }: TextChange): boolean {
  const removed = doc.sliceString(from, to);
  const begins = /^\s/.test(removed) || from === 0 || /\s/.test(doc.sliceString(from - 1, from));
  const ends = /\s$/.test(removed) || to === doc.length || /\s/.test(doc.sliceString(to, to + 1));
  return /\S/.test(removed) && begins && ends && !isSyllableGoneOn(removed, insert);
}

const linesOf = (text: Text): readonly string[] => [...text.iterLines()];

/** The words that are gone from a text after its changes, and not only moved. */
function goneWords(doc: Text, now: Text, changes: readonly TextChange[]): ReadonlySet<string> {
  const start = doc.lineAt(changes.at(0)?.from ?? 0).from;
  const rest = doc.length - doc.lineAt(changes.at(-1)?.to ?? 0).to;
  const changed = (text: Text) => linesOf(text.slice(start, text.length - rest));
  return newWords(changed(now), changed(doc));
}

/** Like `readChanges` where others took lines away beside some that they moved or changed: only the first come back. */
function readLines(doc: Text, now: Text) {
  const lines = [...linesOf(now)];
  for (const { line, before } of newLines(lines, linesOf(doc)).toReversed()) {
    lines.splice(before, 0, line);
  }
  const added = ChangeSet.of(textChanges(doc.toString(), lines.join('\n')), doc.length);
  const replaced = textChanges(added.apply(doc).toString(), now.toString());
  return { added, replaced: ChangeSet.of(replaced, added.newLength) };
}

/**
 * What others changed, as what they wrote or moved and what they took away. Who takes the second back has it a blank behind
 * the first, and loses nothing.
 */
export function readChanges(doc: Text, changes: readonly TextChange[]) {
  const now = ChangeSet.of(changes, doc.length).apply(doc);
  const gone = goneWords(doc, now, changes);
  const written: TextChange[] = [];
  const taken: { readonly from: number; readonly to: number; readonly gap: string }[] = [];
  for (const change of changes) {
    const { from, to, insert } = change;
    const removed = doc.sliceString(from, to);
    const words = linesOf(doc.slice(from, to)).flatMap(wordsOf);
    const left = words.filter((word) => !gone.has(word)).length;
    if (left === words.length || !takesWords(doc, change)) written.push(change);
    else if (left > 0) return readLines(doc, now);
    else {
      const isApart = insert === '' || /\s$/.test(insert) || /^\s/.test(removed);
      const gap = isApart ? '' : ' ';
      if (insert !== '') written.push({ from, to: from, insert: insert + gap });
      taken.push({ from, to, gap });
    }
  }
  const added = ChangeSet.of(written, doc.length);
  const replaced = taken.map(({ from, to, gap }) => ({
    from: added.mapPos(from, 1) - gap.length,
    to: added.mapPos(to, -1),
  }));
  return { added, replaced: ChangeSet.of(replaced, added.newLength) };
}
