import { storeHolds } from '~/base/patience';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';

/** How long the index may take to read a changed scroll. */
export const longestReading = 2_000;

/** Changes a scroll, and resolves when the lists know it: what shows the change until then doesn't jump back. */
export async function untilRead(path: string, change: () => Promise<void>): Promise<void> {
  const before = indexEntry(path);
  await change();
  await storeHolds(noteIndexState, () => indexEntry(path) !== before, longestReading);
}
