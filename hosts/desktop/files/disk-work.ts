import type { WantedScroll } from '~/grammar/read-scrolls';

import { keepContentsOnDisk, type WantedContents } from './contents-on-disk';
import { readScrollsOnDisk } from './scrolls-on-disk';

/** What the shell does with many files at once. All paths are places on the disk. */
export interface DiskWork {
  readScrolls(scrolls: readonly WantedScroll[]): Promise<Uint8Array<ArrayBuffer>>;
  keepContents(contents: WantedContents): Promise<readonly (string | null)[]>;
}

/** Done here and now, while everything else in this thread waits. */
export const diskWork: DiskWork = {
  readScrolls: readScrollsOnDisk,
  keepContents: async (contents) => keepContentsOnDisk(contents),
};
