import { encodeUtf8, sha256Hex } from '~/base/bytes';
import { withLineEndsOf, withMark } from '~/base/line-ends';
import { runPool } from '~/base/pool';
import { isIndexable } from '~/grammar/scroll-names';

import { readFileList } from '../files/file-list';
import { indexedHash } from '../note-index/note-index';
import { vaultState, type VaultSession } from '../session';
import type { SentText } from './common-text';
import type { FileContent } from './doc-buffer';

interface LastTexts {
  readonly file: FileContent | null;
  readonly unanswered: readonly SentText[];
}

const conflictCopy = /\(충돌 [^()]*\)\.[^.]*$/;

/** The hashes of the texts that a scroll's file had last, as far as they tell it from others. */
export async function lastHashes({ file, unanswered }: LastTexts): Promise<ReadonlySet<string>> {
  const { text: last = '', raw = '', bom = false } = file ?? {};
  // An empty scroll looks like many.
  const texts = [last, ...unanswered.map((save) => save.text)].filter((text) => text.trim() !== '');
  const stored = texts.map((text) => withMark(withLineEndsOf(raw, text), bom));
  return new Set(await Promise.all(stored.map((text) => sha256Hex(encodeUtf8(text)))));
}

/**
 * Where a scroll lies whose file is gone: the only other file that holds what was last read or sent. Null when
 * there is none or more than one. While the shown list still names the scroll, what else it names was there
 * before, and is a copy at most.
 */
export async function findMovedFile(
  session: VaultSession,
  path: string,
  texts: LastTexts,
): Promise<string | null> {
  const wanted = await lastHashes(texts);
  if (wanted.size === 0) return null;
  const { files: shown } = vaultState.get();
  const before = new Set(shown.includes(path) ? shown : [path]);
  const scrolls = (await readFileList(session)).filter(
    (other) => !before.has(other) && isIndexable(other) && !conflictCopy.test(other),
  );
  const places: string[] = [];
  await runPool(scrolls, 8, async (other) => {
    const known = indexedHash(other);
    if (known !== undefined && !wanted.has(known)) return;
    // What the index doesn't have yet came just now; what it has may be gone again.
    const bytes = await session.vault.read(other);
    if (bytes && wanted.has(await sha256Hex(bytes))) places.push(other);
  });
  const [place = null] = places;
  return places.length === 1 ? place : null;
}
