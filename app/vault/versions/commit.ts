import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { shortId } from '~/base/ids';

import type { Renames } from '../changes';
import { flushAll } from '../documents/document-saving';
import { isInTrash } from '../files/trash';
import { openSession, type VaultSession } from '../session';
import { hashContents, keepContents } from './blobs';
import {
  formerPath,
  logFile,
  renamedFile,
  showVersions,
  versionsStore,
  workingFile,
  type VersionEntry,
} from './version-log';

type Recorded = Pick<VersionEntry, 'changes' | 'renamed'>;

/** The recording that began last in each opening of a vault. */
const recordings = new WeakMap<VaultSession, Promise<unknown>>();

/** Completes when no version of this vault is being recorded any more, however that ends. */
export const commitSettled = async (session: VaultSession): Promise<unknown> =>
  recordings.get(session)?.catch(() => undefined);

/**
 * Records what all scrolls hold now as a version. Null when nothing changed since the last one, or
 * when one is being recorded already.
 */
export async function commitVersion(
  message: string,
  session = openSession(),
): Promise<VersionEntry | null> {
  if (versionsStore.get().busy) return null;
  showVersions(session, { busy: true, recorded: 0, error: null });
  const recording = record(message.trim(), session);
  recordings.set(session, recording);
  try {
    const version = await recording;
    if (version) {
      const count = version.changes.size.toLocaleString('ko');
      appLog('info', '기록', `남겼다 — ${version.message || '메모 없음'} · 스크롤 ${count}개`);
    }
    return version;
  } catch (error) {
    const text = errorText(error);
    showVersions(session, { error: text });
    appLog('error', '기록', `남기지 못했다 — ${text}`);
    throw error;
  } finally {
    showVersions(session, { busy: false });
  }
}

async function record(message: string, session: VaultSession): Promise<VersionEntry | null> {
  await flushAll(session);
  await finishCommit(session);
  const working = await workingFile.read(session);
  const renamed = await renamedFile.read(session);
  let count = 0;
  const { hashes, failures } = await keepContents([...working.keys()], session, (kept) => {
    count += kept.length;
    showVersions(session, { recorded: count / working.size });
  });
  if (failures.length > 0) throw failures[0];
  const examined = new Map(
    [...working].map(([path, before]) => [path, [before, hashes.get(path) ?? ''] as const]),
  );
  const changes = new Map([...examined].filter(([, [before, after]]) => before !== after));
  if (changes.size === 0) return null;

  const at = Date.now();
  const id = `${at.toString(36)}-${shortId().slice(0, 4)}`;
  const moved = new Map(
    [...renamed].filter(([path]) => !isInTrash(path) && formerPath(path, { working, renamed })),
  );
  const version = { id, at, message, changes, ...(moved.size > 0 && { renamed: moved }) };
  await logFile.change(session, ({ versions }) => ({ versions: [...versions, version] }));
  await beginAnew({ changes: examined, renamed }, session);
  return version;
}

/** Begins anew after a version whose page closed, or whose vault failed, once it was recorded. */
export async function finishCommit(session: VaultSession): Promise<void> {
  const last = (await logFile.read(session)).versions.at(-1);
  const working = await workingFile.read(session);
  const isLeft = [...(last?.changes ?? [])].some(
    ([path, [before]]) => working.get(path) === before,
  );
  if (last && isLeft) await beginAnew(last, session);
}

/** Forgets what led to a version. What was changed again meanwhile counts from that version on. */
async function beginAnew({ changes, renamed }: Recorded, session: VaultSession): Promise<void> {
  const { hashes, failures } = await hashContents([...changes.keys()], session);
  if (failures.length > 0) throw failures[0];
  await workingFile.change(session, (working) => {
    const next = new Map(working);
    for (const [path, [before, after]] of changes) {
      if (working.get(path) !== before) continue;
      if (hashes.get(path) !== after) next.set(path, after);
      else next.delete(path);
    }
    return next;
  });
  await renamedFile.change(session, (latest) => without(latest, renamed));
}

/** What was added or changed since it was like `old`; the same map when all of it was. */
function without(latest: Renames, old: Renames = new Map()): Renames {
  const left = [...latest].filter(([path, first]) => old.get(path) !== first);
  return left.length < latest.size ? new Map(left) : latest;
}
