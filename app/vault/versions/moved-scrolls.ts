import { isIndexable } from '~/grammar/scroll-names';

import type { Renames } from '../changes';
import { indexedHash } from '../note-index/note-index';
import type { VaultSession } from '../session';
import { tellDone } from '../under-way';
import { keepContents } from './blobs';
import { formerPath, renamedFile, versionsStore } from './version-log';

/** The moves that are being written down. */
const noting = new WeakMap<VaultSession, Promise<unknown>>();

/** Remembers under which path the last version has the scrolls that moved. */
export async function followMoves(renames: Renames, session: VaultSession): Promise<void> {
  const noted = renamedFile.change(session, (renamed) => {
    const moves = [...renames].map(([from, to]) => [from, to, renamed.get(from) ?? from] as const);
    if (!moves.some(([, , first]) => isIndexable(first))) return renamed;
    const next = new Map(renamed);
    for (const [from] of moves) next.delete(from);
    for (const [, to, first] of moves) if (isIndexable(to) && to !== first) next.set(to, first);
    return next;
  });
  // What can't be written now goes with the next move.
  noting.set(
    session,
    noted.catch(() => undefined),
  );
  await keepMovedTexts([...renames.values()], session);
}

/**
 * Keeps the content of scrolls that moved with their folder: it moves in one step, and only then are
 * they read. Those that were changed since have been here before.
 */
export async function keepMovedTexts(
  paths: readonly string[],
  session: VaultSession,
): Promise<void> {
  // What moved a moment ago may be about to move again, or to the trash.
  await noting.get(session);
  const { working } = versionsStore.get();
  const moved = paths.filter((path) => {
    const hash = working.get(formerPath(path) ?? '');
    return hash !== undefined && (indexedHash(path) ?? hash) === hash;
  });
  const { failures } = await keepContents(moved, session, (kept) => tellDone(kept, session));
  if (failures.length > 0) throw failures[0];
}
