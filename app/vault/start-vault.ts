import { joinStops } from '~/base/join-stops';
import { onPageHide } from '~/base/page-life';

import { startDocuments } from './documents/documents';
import { rememberFileList } from './files/file-list';
import { startJsonFiles } from './files/json-file';
import { startMoves } from './files/moves';
import { startNoteIndex } from './note-index/note-indexing';
import { startEmptyFolders } from './scrolls/empty-folders';
import { startScrollOrder } from './scrolls/scroll-order';
import { startVersions } from './versions/start-versions';

/**
 * Lets everything that is kept of the open vault follow it. Open texts come first, so that a file
 * which moved has them at its new place before anybody else looks there.
 */
export function startVault(): () => void {
  return joinStops([
    startDocuments(),
    startMoves(),
    startJsonFiles(),
    startNoteIndex(),
    startEmptyFolders(),
    startScrollOrder(),
    startVersions(),
    onPageHide(rememberFileList),
  ]);
}
