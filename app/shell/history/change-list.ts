import { useEffect, useMemo, useState } from 'react';

import { runPool } from '~/base/pool';
import { noteIndexState } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';
import { versionsStore } from '~/vault/versions/version-log';
import {
  changeCounts,
  workingChanges,
  type ChangeCounts,
  type WorkingChange,
} from '~/vault/versions/working-changes';

/** For screens: what changed since the last version. */
export function useWorkingChanges(): readonly WorkingChange[] {
  const files = vaultState.use((vault) => vault.files);
  const working = versionsStore.use((versions) => versions.working);
  const renamed = versionsStore.use((versions) => versions.renamed);
  const trashed = versionsStore.use((versions) => versions.trashed);
  const { version } = noteIndexState.use();
  // oxlint-disable-next-line react/exhaustive-deps -- the history and the index are stores
  return useMemo(() => workingChanges(files), [files, working, renamed, trashed, version]);
}

const none: ChangeCounts = { added: 0, removed: 0 };

/** Tells changes apart: something else may stand by now where a scroll was that went to the trash. */
export const changeKey = ({ path, trashed = path }: WorkingChange): string => trashed;

/** Whether the next version would tell of the change. A scroll that was new and went to the trash is in none. */
export const isRecordable = ({ from, to }: WorkingChange): boolean => from !== '' || to !== '';

/** For screens: the lines of all changes by their keys. What was counted before stays until then. */
export function useCounts(changes: readonly WorkingChange[]): ReadonlyMap<string, ChangeCounts> {
  const [counts, setCounts] = useState<ReadonlyMap<string, ChangeCounts>>(new Map());
  useEffect(() => {
    let isShown = true;
    const found = new Map<string, ChangeCounts>();
    const count = async (change: WorkingChange) => {
      if (isShown) found.set(changeKey(change), await changeCounts(change).catch(() => none));
    };
    void runPool(changes, 8, count).then(() => isShown && setCounts(found));
    return () => {
      isShown = false;
    };
  }, [changes]);
  return counts;
}

export function sumCounts(counts: ReadonlyMap<string, ChangeCounts>): ChangeCounts {
  const sum = { added: 0, removed: 0 };
  for (const { added, removed } of counts.values()) {
    sum.added += added;
    sum.removed += removed;
  }
  return sum;
}
