import { lstat, rm } from 'node:fs/promises';

import { hour } from '~/base/durations';
import { runPool } from '~/base/pool';
import { stagingEnding } from '~/grammar/vault-files';

/** No save takes that long, in ms. */
const longestSave = hour;

/** Whether a file has such a name as a save gives to its new content until that takes the old one's place. */
export const isStaged = (name: string): boolean =>
  /^\.[\da-f-]{36}\./.test(name) && name.endsWith(stagingEnding);

/** Removes staged files whose saves were killed. */
export const removeLeftSaves = (places: readonly string[]): Promise<void> =>
  runPool(places, 8, async (place) => {
    const found = await lstat(place).catch(() => null);
    const isLeft = found?.isFile() && Date.now() - found.mtimeMs > longestSave;
    // A folder that can't be written keeps them.
    if (isLeft) await rm(place, { force: true }).catch(() => undefined);
  });
