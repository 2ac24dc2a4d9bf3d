import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

import { appLog } from '~/base/app-log';
import { desktopShell } from '~/base/desktop-door';
import { errorText } from '~/base/error-text';
import { phoneShell } from '~/base/phone-door';
import { startBackButton } from '~/ui/back-button';
import { CrashScreen } from '~/ui/crash-screen';
import { installSoundClickHook } from '~/sound/click-sounds';
import { startVault } from '~/vault/start-vault';
import { restoreLastVault } from '~/vault/opening/choose-vault';
import { startWorkspace } from '~/workspace/start-workspace';

import { AppLayout } from './frame/app-layout';
import { startEditorDownload } from './panes/pane-editor';
import { startPhoneDownload } from './phone/phone-download';
import { startVaultAdditions } from './vault-additions';

/**
 * Starts the main window: its screens, then everything that works behind them, in this order. It returns
 * before the last vault is open; what fails later is told where it belongs, not to the start page.
 */
export function bootMainWindow(root: HTMLElement): void {
  startEditorDownload();
  installSoundClickHook();
  const screens = (
    <CrashScreen>
      <AppLayout />
    </CrashScreen>
  );
  // Without delay, so that the boot mark gives way to the screens and not to an empty page.
  flushSync(() => createRoot(root).render(screens));
  startVault();
  startWorkspace();
  startVaultAdditions();
  startPhoneDownload();
  startShellServices().catch((error: unknown) =>
    appLog('warn', '화면', `기기와 연결하지 못했다 — ${errorText(error)}`),
  );
  void restoreLastVault();
}

/** What the page does for the shell around it. A plain browser never fetches it. */
async function startShellServices(): Promise<void> {
  if (desktopShell()) (await import('./frame/title-bar')).startTitleBarWatcher();
  if (!phoneShell()) return;
  startBackButton();
  (await import('./phone/phone-services')).startPhoneServices();
}
