import { joinStops } from '~/base/join-stops';

import { startActiveScroll } from './tabs/active-scroll';
import { startFailureNotices } from './failure-notices';
import { startLeaveQuestion } from './leave-vault';
import { startNowPlaying } from './now-playing';
import { takeOverOlderRecords } from './older-records';
import { startOtherWindows } from './other-windows';
import { startOwnPlace } from './own-place';
import { startPageLook } from './look/page-look';
import { startRefusedStyles } from './look/refused-styles';
import { startDock, startStageFollowing } from './stage-switch';
import { startTabDocuments } from './tabs/tab-documents';
import { startTrashNotices } from './trash-notices';
import { startVolumes } from './volumes';

/** Starts what works behind the workspace's screens. Comes after `startVault`, before a vault opens. */
export function startWorkspace(): () => void {
  takeOverOlderRecords();
  return joinStops([
    startOwnPlace(),
    startPageLook(),
    startRefusedStyles(),
    startTabDocuments(),
    startActiveScroll(),
    startOtherWindows(),
    startDock(),
    startStageFollowing(),
    startFailureNotices(),
    startTrashNotices(),
    startLeaveQuestion(),
    startNowPlaying(),
    startVolumes(),
  ]);
}
