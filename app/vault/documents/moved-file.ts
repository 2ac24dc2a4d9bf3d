import { encodeUtf8, sha256Hex } from '~/base/bytes';
import { runPool } from '~/base/pool';
import { isIndexable } from '~/grammar/scroll-names';

import { relistVault } from '../files/file-list';
import { indexedHash } from '../note-index/note-index';
import type { VaultSession } from '../session';
import type { SentText } from './common-text';
import type { FileContent } from './doc-buffer';
import { withLineEndsOf, withMark } from './line-ends';

const conflictCopy = /\(충돌 [^()]*\)\.[^.]*$/;

/**
 * Where a scroll lies whose file is gone: the only other file that holds what was last read or sent. Null when
 * there is none or more than one, and for an empty scroll, which looks like many.
 */
export async function findMovedFile(
  session: VaultSession,
  path: string,
  { file, unanswered }: { file: FileContent | null; unanswered: readonly SentText[] },
): Promise<string | null> {
  const { text: last = '', raw = '', bom = false } = file ?? {};
  const texts = [last, ...unanswered.map((save) => save.text)].filter((text) => text !== '');
  if (texts.length === 0) return null;
  const wanted = new Set(
    await Promise.all(
      texts.map((text) => sha256Hex(encodeUtf8(withMark(withLineEndsOf(raw, text), bom)))),
    ),
  );
  const scrolls = (await relistVault(session)).filter(
    (other) => other !== path && isIndexable(other) && !conflictCopy.test(other),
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
