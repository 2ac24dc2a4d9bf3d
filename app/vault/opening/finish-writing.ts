import { endsInTime } from '~/base/patience';

import { flushAll } from '../documents/document-saving';
import { jsonFilesWritten } from '../files/json-file';
import { currentSession } from '../session';
import { commitSettled } from '../versions/commit';
import { movesNoted } from '../versions/moved-scrolls';

const longestWriting = 20_000;

/**
 * Waits until all that is on its way to the vault's files has arrived, but not for ever: texts that a
 * vault doesn't take are named by `unsavedDocs`.
 */
export async function finishWriting(session = currentSession()): Promise<void> {
  if (!session) return;
  const written = [flushAll(session), jsonFilesWritten(session), commitSettled(session)];
  await endsInTime(Promise.all([...written, movesNoted(session)]), longestWriting);
}
