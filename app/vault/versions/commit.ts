import { appLog } from '~/base/app-log';
import { sha256Hex } from '~/base/bytes';
import { errorText } from '~/base/error-text';
import { shortId } from '~/base/ids';
import { runPool } from '~/base/pool';

import { flushAll } from '../documents/document-saving';
import { readVaultBytes } from '../files/files';
import { openSession, type VaultSession } from '../session';
import { storeBlob } from './blobs';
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
  showVersions(session, { busy: true, error: null });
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
  const examined = new Map<string, readonly [before: string, after: string]>();
  await runPool([...working], 8, async ([path, before]) => {
    const bytes = await readVaultBytes(path, session);
    examined.set(path, [before, bytes ? await storeBlob(bytes, session) : '']);
  });
  const changes = new Map([...examined].filter(([, [before, after]]) => before !== after));
  if (changes.size === 0) return null;

  const at = Date.now();
  const id = `${at.toString(36)}-${shortId().slice(0, 4)}`;
  const moved = new Map([...renamed].filter(([path]) => formerPath(path, { working, renamed })));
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
  const changedAgain = new Set<string>();
  await runPool([...changes], 8, async ([path, [, after]]) => {
    const bytes = await readVaultBytes(path, session);
    if ((bytes ? await sha256Hex(bytes) : '') !== after) changedAgain.add(path);
  });
  await workingFile.change(session, (working) => {
    const next = new Map(working);
    for (const [path, [before, after]] of changes) {
      if (working.get(path) !== before) continue;
      if (changedAgain.has(path)) next.set(path, after);
      else next.delete(path);
    }
    return next;
  });
  await renamedFile.change(session, (latest) => {
    const left = [...latest].filter(([path, first]) => renamed?.get(path) !== first);
    return left.length < latest.size ? new Map(left) : latest;
  });
}
