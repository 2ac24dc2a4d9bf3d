import { errorText } from '~/base/error-text';

import { tellExternalChange } from '../changes';
import { findMissingDocs } from '../documents/documents';
import { isListed, readFileList, relistVault, showFileList } from '../files/file-list';
import { forgetFileTimes, refreshKnownTimes, statFiles } from '../files/file-times';
import { vaultState, type VaultSession } from '../session';

type Paths = readonly string[] | null;

/**
 * Hears of changes by other programs from now on, and passes them on once `shown` is done. Resolves
 * to the way to stop; a vault that can't watch its files is not followed.
 */
export async function followOutsideChanges(
  session: VaultSession,
  shown: Promise<void>,
): Promise<() => void> {
  let waiting: Paths | undefined;
  let busy = false;

  const hear = async (paths: Paths) => {
    waiting = waiting === undefined ? paths : waiting && paths && [...waiting, ...paths];
    if (busy) return;
    busy = true;
    await shown;
    while (waiting !== undefined && session.isOpen) {
      const heard: Paths = waiting;
      waiting = undefined;
      await follow(session, heard && [...new Set(heard)]);
    }
    busy = false;
  };
  const stop = await session.vault.watch?.((paths) => void hear(paths)).catch(() => undefined);
  return stop ?? (() => undefined);
}

async function follow(session: VaultSession, paths: Paths): Promise<void> {
  // Reading the whole list is slow in a large vault, and most changes leave it as it is.
  if (!paths || !(await areListedFiles(session, paths).catch(() => false))) {
    const failure = await showNewList(session).then(() => null, errorText);
    if (session.isOpen) tellFailure(failure);
  }
  if (!session.isOpen) return;
  if (paths) void refreshKnownTimes(paths);
  else forgetFileTimes();
  tellExternalChange(paths);
}

/** Open scrolls whose files moved are found first: with the new list, the tabs of those that are gone close. */
async function showNewList(session: VaultSession): Promise<void> {
  const files = await readFileList(session);
  // Looking for them takes a moment, in which other files may have changed.
  if (await findMissingDocs(session, files)) await relistVault(session);
  else showFileList(session, files);
}

let told: string | null = null;

/** Says why the files can't be listed, for as long as it is so. */
function tellFailure(failure: string | null): void {
  const before = told;
  told = failure;
  if (failure === before) return;
  vaultState.set((state) =>
    failure !== null || state.error === before ? { ...state, error: failure } : state,
  );
}

async function areListedFiles(session: VaultSession, paths: readonly string[]): Promise<boolean> {
  const times = await statFiles(paths, session);
  return paths.every((path) => isListed(path) && times?.has(path));
}
