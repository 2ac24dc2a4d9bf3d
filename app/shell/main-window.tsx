import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

import { CrashScreen } from '~/ui/crash-screen';

import { AppLayout } from './frame/app-layout';

/** Draws the main window, without delay: the boot mark gives way to the screens and not to an empty page. */
export function drawMainWindow(root: HTMLElement): void {
  const screens = (
    <CrashScreen>
      <AppLayout />
    </CrashScreen>
  );
  flushSync(() => createRoot(root).render(screens));
}
