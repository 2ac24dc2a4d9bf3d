import { desktopShell } from '~/base/desktop-door';
import { errorText } from '~/base/error-text';
import { notice } from '~/ui/notices';
import { saveDoc, saveState } from '~/vault/documents/documents';
import { isFileTab } from '~/workspace/tabs/tab-ids';
import { focusedGroup, type SplitSide } from '~/workspace/tabs/tab-layout';
import { closeTab, currentLayout, splitTab } from '~/workspace/tabs/tabs';

/** Closes the active tab of the focused group; false when it has none. */
export function closeActiveTab(): boolean {
  const { id, active } = focusedGroup(currentLayout());
  if (active === null) return false;
  closeTab(active, id);
  return true;
}

/** Splits the active tab of the focused group; false when it has none. */
export function splitActiveTab(side: SplitSide = 'right'): boolean {
  const { id, active } = focusedGroup(currentLayout());
  if (active === null) return false;
  splitTab(active, id, side);
  return true;
}

/** Whether a tab can get a window of its own: only from the desktop shell's main window. */
export function canOpenTabWindow(): boolean {
  const shell = desktopShell();
  return shell?.open !== undefined && shell.view === undefined;
}

/** Moves a tab into a window of its own. It stays here until the shell has taken it. */
export async function openTabWindow(id: string, groupId: string, title: string): Promise<void> {
  try {
    if (isFileTab(id) && !(await saveDoc(id))) {
      throw new Error(saveState.get().error ?? '저장하지 못했어요');
    }
    await desktopShell()?.open?.({ kind: 'tab', tab: id, title });
    closeTab(id, groupId);
  } catch (error) {
    notice(`새 창으로 열지 못했어요 — ${errorText(error)}`, { tone: 'error' });
  }
}
