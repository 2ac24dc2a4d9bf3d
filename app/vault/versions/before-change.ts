import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { isIndexable } from '~/grammar/scroll-names';

import type { Renames } from '../changes';
import { indexedHash } from '../note-index/note-index';
import type { VaultSession } from '../session';
import { tellDone } from '../under-way';
import { keepContents } from './blobs';
import { keepMovedTexts } from './moved-scrolls';
import { showVersions, versionsStore, workingFile } from './version-log';

/**
 * Keeps what scrolls hold before they change for the first time since the last version. They are
 * read at once, whatever is written meanwhile. It never fails: what can't be kept is told, and the
 * change goes ahead.
 */
export async function snapshotBeforeChange(
  paths: readonly string[],
  renames: Renames | null,
  session: VaultSession,
): Promise<void> {
  const scrolls = paths.filter(isIndexable);
  if (scrolls.length === 0) return;
  const failures: unknown[] = [];
  const fail = (error: unknown) => void failures.push(error);
  await Promise.all([
    recordFirstChanges(scrolls, renames, session, fail).catch(fail),
    keepMovedTexts(scrolls, session).catch(fail),
  ]);

  if (failures.length === 0) return;
  const error = errorText(failures[0]);
  // While nothing can be written, each pause in typing would tell it again.
  if (error === versionsStore.get().error) return;
  showVersions(session, { error });
  appLog('error', '기록', `고치기 전 내용을 남기지 못했다 — ${error}`);
}

async function recordFirstChanges(
  scrolls: readonly string[],
  renames: Renames | null,
  session: VaultSession,
  fail: (error: unknown) => void,
): Promise<void> {
  const created = new Set(renames?.values());
  const found = new Map<string, string>();
  const record = async (paths: readonly string[]) => {
    for (const path of paths) {
      const hash = created.has(path) ? '' : knownHash(path, renames?.get(path));
      if (hash !== undefined) found.set(path, hash);
    }
    const unread = paths.filter((path) => !found.has(path));
    const kept = await keepContents(unread, session, (some) => tellDone(some, session));
    for (const [path, hash] of kept.hashes) found.set(path, hash);
    kept.failures.forEach(fail);
    return workingFile.change(session, (latest) => {
      const isNew = [...found.keys()].some((path) => !latest.has(path));
      // Where another window was first, it saw the older content.
      return isNew ? new Map([...found, ...latest]) : latest;
    });
  };
  const { working: shown } = versionsStore.get();
  const wasAhead = workingFile.isAhead;
  const working = await record(scrolls.filter((path) => !shown.has(path)));
  // Another window may have recorded a version of which this one hasn't heard.
  const recorded = scrolls.filter((path) => shown.has(path) && !working.has(path));
  if (recorded.length > 0) await record(recorded);
  if (found.size > 0 || wasAhead) showVersions(session, { error: null });
}

/**
 * The hash of a scroll that moves with its folder. That is done at once, however much it holds, and the
 * content is kept afterwards; but before it goes to the trash, where nobody looks for it.
 */
const knownHash = (path: string, target: string | undefined): string | undefined =>
  target !== undefined && isIndexable(target) ? indexedHash(path) : undefined;
