import '~/styles/tokens.css';
import '~/styles/page.css';
import '~/styles/fonts.css';
import '~/styles/pixel-fonts.css';

import { desktopShell } from '~/base/desktop-door';
import { isFileMissing, messageOf } from '~/base/error-text';
import { refuseUntakenFiles } from '~/base/untaken-files';
import { registerServiceWorker } from '~/shell/offline/register';
import type { BootError } from '~/shell/start-page/boot-status';
import { windowKinds } from '~/shell/start-table';

/** Finds out which window this page was opened as, and starts it. Runs once for each page. */
async function startApp(): Promise<void> {
  refuseUntakenFiles();
  if (globalThis.VeskNative) (await import('~/base/phone-bridge')).installPhoneBridge();
  const shell = desktopShell();
  for (const { when, start } of windowKinds) {
    if (!when() || (await start(findRoot())) === false) continue;
    void shell?.ready();
    return;
  }
  // A newer shell may know windows that this page doesn't.
  await shell?.close();
}

function findRoot(): HTMLElement {
  const root = document.getElementById('root');
  if (!root) throw new Error('#root 가 없습니다');
  return root;
}

/** What the start page is told when the application can't start. */
function bootError(error: unknown): BootError {
  return { message: messageOf(error), retry: isFileMissing(error) };
}

startApp().then(
  () => {
    window.dispatchEvent(new Event('vesk:boot-ready'));
    // Whoever only passes through the site's root on the way from signing in needs nothing without a network.
    if (location.pathname !== '/') registerServiceWorker();
  },
  (error: unknown) => {
    console.error('[vesk] 앱 초기화 실패', error);
    // Beside the user's work it stands and says why: the shell has to know it, to send it away.
    const shell = desktopShell();
    if (shell?.view) void shell.ready();
    window.dispatchEvent(new CustomEvent('vesk:boot-error', { detail: bootError(error) }));
  },
);
