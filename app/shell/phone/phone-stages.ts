import { currentSession } from '~/vault/session';
import { showPhonePane } from '~/workspace/phone-panes';
import { shellStore } from '~/workspace/shell-state';
import { switchStage } from '~/workspace/stage-switch';
import type { StageId } from '~/workspace/stages';
import { isPageOf } from '~/workspace/tabs/tab-ids';
import { focusedGroup } from '~/workspace/tabs/tab-layout';
import { currentLayout } from '~/workspace/tabs/tabs';

let asksForList = false;

/** The rail's button on a narrow screen: shows the list of the stage, or goes to another one. */
export function phoneStageSwitch(stage: StageId): void {
  if (isShown(stage)) {
    showPhonePane('left');
    return;
  }
  asksForList = true;
  switchStage(stage);
  asksForList = false;
  if (stage === 'book' || stage === 'calendar' || stage === 'flow') showPhonePane('main');
}

function isShown(stage: StageId): boolean {
  if (shellStore.get().stage !== stage) return false;
  const { active } = focusedGroup(currentLayout());
  return isPageOf(stage, active) || !currentSession();
}

/** Brings the main pane forward for what was opened in it. */
export function showOpened(): void {
  // Whoever goes to a stage for its list has chosen nothing in it yet.
  if (!asksForList) showPhonePane('main');
}
