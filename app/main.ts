import '~/styles/tokens.css';
import '~/styles/page.css';
import '~/styles/fonts.css';
import '~/styles/pixel-fonts.css';

import { desktopShell } from '~/base/desktop-door';
import { bootMainWindow } from '~/shell/main-window';
import type { BootError } from '~/shell/start-page/boot-status';

/** Finds out which window this page was opened as, and starts it. Runs once for each page. */
export async function startApp(): Promise<void> {
  const shell = desktopShell();
  if (shell?.view) {
    await shell.close();
    return;
  }
  const root = document.getElementById('root');
  if (!root) throw new Error('#root 가 없습니다');
  bootMainWindow(root);
  void shell?.ready();
}

/** What the start page is told when the application can't start. */
function bootError(error: unknown): BootError {
  const message = error instanceof Error ? error.message : String(error);
  const fileIsMissing =
    /failed to fetch|failed to load|importing a module|loading chunk|networkerror/i;
  return { message, retry: fileIsMissing.test(message) };
}

startApp().then(
  () => window.dispatchEvent(new Event('vesk:boot-ready')),
  (error: unknown) => {
    console.error('[vesk] 앱 초기화 실패', error);
    window.dispatchEvent(new CustomEvent('vesk:boot-error', { detail: bootError(error) }));
  },
);
