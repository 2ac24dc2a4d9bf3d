import { ChangeSet, type Text } from '@codemirror/state';

import type { TextChange } from '~/base/text-change';

const initialOf = (syllable: string): string => syllable.normalize('NFKD').charAt(0);

/** Whether others only went on with the syllable that they were amid when their text was saved. */
const isSyllableGoneOn = (half: string, text: string): boolean =>
  /^[ㄱ-ㅣ가-힣]$/.test(half) && initialOf(half) === initialOf(text);

/** Words without marks around them: who makes some bold, or cuts their line in two, takes none away. */
const wordsOf = (text: string): readonly string[] => text.match(/[\p{L}\p{N}]+/gu) ?? [];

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

/**
 * What others changed, as what they wrote or moved and what they took away. Who takes the second back has it a blank behind
 * the first, and loses nothing; only a word for which they put another one comes back in its place.
 */
export function readChanges(doc: Text, changes: readonly TextChange[]) {
  const written: TextChange[] = [];
  const taken: (TextChange & { readonly gap: string })[] = [];
  const there = new Set(changes.flatMap(({ insert }) => wordsOf(insert)));
  for (const change of changes) {
    const { from, to, insert } = change;
    const removed = doc.sliceString(from, to);
    const isMoved = wordsOf(removed).every((word) => there.has(word));
    if (isMoved || !takesWords(doc, change)) written.push(change);
    else if (!/\s/.test(removed + insert)) taken.push({ ...change, gap: '' });
    else {
      const isApart = insert === '' || /\s$/.test(insert) || /^\s/.test(removed);
      const gap = isApart ? '' : ' ';
      if (insert !== '') written.push({ from, to: from, insert: insert + gap });
      taken.push({ from, to, insert: '', gap });
    }
  }
  const added = ChangeSet.of(written, doc.length);
  const replaced = taken.map(({ from, to, insert, gap }) => ({
    from: added.mapPos(from, 1) - gap.length,
    to: added.mapPos(to, -1),
    insert,
  }));
  return { added, replaced: ChangeSet.of(replaced, added.newLength) };
}
