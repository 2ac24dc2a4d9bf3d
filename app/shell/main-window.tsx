import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

import { CrashScreen } from '~/ui/crash-screen';
import { startVault } from '~/vault/start-vault';
import { restoreLastVault } from '~/vault/opening/choose-vault';
import { startWorkspace } from '~/workspace/start-workspace';

import { AppLayout } from './frame/app-layout';
import { startEditorDownload } from './panes/pane-editor';

/**
 * Starts the main window: its screens, then everything that works behind them, in this order. It returns
 * before the last vault is open; what fails later is told where it belongs, not to the start page.
 */
export function bootMainWindow(root: HTMLElement): void {
  startEditorDownload();
  const screens = (
    <CrashScreen>
      <AppLayout />
    </CrashScreen>
  );
  // Without delay, so that the boot mark gives way to the screens and not to an empty page.
  flushSync(() => createRoot(root).render(screens));
  startVault();
  startWorkspace();
  void restoreLastVault();
}
