import { startLeaveQuestion } from './leave-vault';
import { takeOverOlderRecords } from './older-records';
import { startPageLook } from './page-look';
import { startSaveNotice } from './save-notice';
import { startDock } from './stage-switch';
import { startTabDocuments } from './tab-documents';

/** Starts what works behind the workspace's screens. Comes after `startVault`, before a vault opens. */
export function startWorkspace(): () => void {
  takeOverOlderRecords();
  const stops = [
    startPageLook(),
    startTabDocuments(),
    startDock(),
    startSaveNotice(),
    startLeaveQuestion(),
  ];
  return () => stops.reverse().forEach((stop) => stop());
}
