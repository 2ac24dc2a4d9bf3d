import { appLog } from '~/base/app-log';
import { localDelete, localPut, localScan } from '~/base/device-database';
import { errorText } from '~/base/error-text';
import { fieldsOf } from '~/base/fields';
import { isUnanswered } from '~/base/no-answer';
import { endsInTime } from '~/base/patience';
import { windowId } from '~/base/window-id';
import { isWindowGone } from '~/base/window-life';

import type { VaultSession } from '../session';

/*
 * Some changes take several files: a renamed scroll is copied and then removed, a finished quest is written
 * to the archive and then taken out of its scroll. A window that ends in between leaves both. So what is
 * about to happen is noted on the device first, and the next opening of the vault finishes it.
 */

/** Gets what was noted, as it was stored. It looks what is there, and does only what is still missing. */
type Finish = (note: unknown, session: VaultSession) => Promise<void>;

const kinds = new Map<string, Finish>();

/**
 * Tells how a kind of change is finished whose window ended amid it. Registered at the start, before a vault
 * opens. Returns the way to stop.
 */
export function registerNotedStep(kind: string, finish: Finish): () => void {
  kinds.set(kind, finish);
  return () => void kinds.delete(kind);
}

type Key = Pick<VaultSession, 'key'>;

const keysOf = ({ key }: Key): string => `step:${key}:`;

/**
 * Makes a change of several steps, noted before it begins. `note` is anything that can be cloned. A change
 * that fails has to take back what it did; only one that got no answer stays noted.
 */
export async function withNote<Result>(
  kind: string,
  note: unknown,
  change: () => Promise<Result>,
  vault: Key,
): Promise<Result> {
  const key = keysOf(vault) + crypto.randomUUID();
  // A device that can't note anything is no reason not to work.
  const isNoted = await localPut(key, { kind, note, window: windowId() }).then(
    () => true,
    () => false,
  );
  let isOpen = false;
  try {
    return await change();
  } catch (error) {
    isOpen = isUnanswered(error);
    throw error;
  } finally {
    if (isNoted && !isOpen) await localDelete(key).catch(() => undefined);
  }
}

/** How long to wait until a shell has ended what a window sent that is gone, in ms. */
const longestSave = 5_000;

/** Finishes what windows that are gone left half done in this vault. What fails is tried at the next opening. */
export async function finishNotedSteps(session: VaultSession): Promise<void> {
  for (const [key, stored] of await localScan(keysOf(session))) {
    const { kind, note, window } = fieldsOf(stored);
    const finish = kinds.get(String(kind));
    if (!finish || !(await isWindowGone(String(window)))) continue;
    try {
      const sent = session.vault.saveLog?.written(String(window)) ?? Promise.resolve();
      if (!(await endsInTime(sent, longestSave))) continue;
      await finish(note, session);
      await localDelete(key);
    } catch (error) {
      if (!session.isOpen) return;
      appLog('warn', '볼트', `끊긴 일을 마저 하지 못했다 — ${errorText(error)}`);
    }
  }
}
