import { isFileChanged } from '~/base/error-text';
import { conflictCopyPath } from '~/grammar/vault-paths';
import { isListed } from '~/vault/files/file-list';
import { syncWriteFile } from '~/vault/files/sync-writes';
import type { VaultSession } from '~/vault/session';

const mostTries = 50;

/**
 * Keeps this device's version of a file beside it and returns where. The bytes stay as they are: not every
 * scroll is UTF-8. It counts as a new file of the user's, which sync has yet to bring to the others.
 */
export async function keepConflictCopy(
  path: string,
  bytes: Uint8Array,
  session: VaultSession,
): Promise<string> {
  const taken = new Set<string>();
  for (;;) {
    const copy = conflictCopyPath(path, (place) => taken.has(place) || isListed(place));
    try {
      await syncWriteFile(copy, bytes, null, false, session);
      return copy;
    } catch (error) {
      // Something stands there that the list doesn't name yet.
      if (!isFileChanged(error) || taken.size === mostTries) throw error;
      taken.add(copy);
    }
  }
}
