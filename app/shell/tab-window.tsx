import { useEffect } from 'react';
import { createRoot } from 'react-dom/client';

import { desktopShell } from '~/base/desktop-door';
import { CrashScreen } from '~/ui/crash-screen';
import { LayerHost } from '~/ui/layer-host';
import { mayLeave } from '~/vault/changes';
import { unsavedDocs } from '~/vault/documents/documents';
import { finishWriting } from '~/vault/opening/finish-writing';
import { currentSession, vaultState } from '~/vault/session';
import { modeRegistry } from '~/workspace/mode-registry';
import { mainGroups } from '~/workspace/tabs/tab-layout';
import {
  currentLayout,
  openScroll,
  singleTabLayout,
  tabLayoutStore,
  useFocusedTabs,
} from '~/workspace/tabs/tabs';

import { listenToKeys, runTabShortcut } from './frame/shortcuts';
import { HistoryDialog } from './history/history-dialog';
import { focusPane } from './panes/pane-focus';
import { TabColumns } from './panes/tab-columns';
import { moduleTabAdapter } from './panes/tab-faces';

import './tab-window.css';

/** Draws a window of the desktop shell that has a single tab at first, and ends with its last one. */
export function drawTabWindow(root: HTMLElement): void {
  createRoot(root).render(
    <CrashScreen>
      <TabWindow />
    </CrashScreen>,
  );
  followTabs(desktopShell()?.view?.tab ?? '');
  // Behind the start page nothing can take the focus.
  window.addEventListener('vesk:boot-ready', focusPane, { once: true });
}

function followTabs(tab: string): void {
  let isOpened = false;
  let isClosing = false;
  vaultState.subscribe(() => {
    if (isOpened || vaultState.get().phase !== 'ready') return;
    isOpened = true;
    singleTabLayout(tab);
  });
  tabLayoutStore.subscribe(() => {
    const isEmpty = mainGroups(currentLayout()).every(({ open }) => open.length === 0);
    if (!isOpened || isClosing || !isEmpty) return;
    isClosing = true;
    void closeWindow().finally(() => {
      isClosing = false;
    });
  });
}

/** Everything typed here is in its file before the window goes, unless the user gives it up. */
async function closeWindow(): Promise<void> {
  const session = currentSession();
  await finishWriting(session);
  if (session && !(await mayLeave(session))) {
    for (const path of unsavedDocs(session)) openScroll(path, undefined, { newTab: true });
    return;
  }
  await desktopShell()?.close();
}

function TabWindow() {
  const phase = vaultState.use((vault) => vault.phase);
  const views = modeRegistry.use((registry) => registry.views);
  const { active } = useFocusedTabs();
  const title = active === null ? 'Vesk' : moduleTabAdapter(views).label(active);
  useEffect(() => {
    document.title = title;
  }, [title]);
  useEffect(() => listenToKeys(runTabShortcut), []);
  return (
    <main className="vk-tab-window">
      {phase === 'ready' && <TabColumns views={views} />}
      {phase === 'opening' && (
        <p className="vk-wait" role="status">
          볼트를 여는 중…
        </p>
      )}
      {phase === 'none' && (
        <p className="vk-empty">볼트가 닫혀 있어요 — 메인 창에서 볼트를 여세요.</p>
      )}
      <HistoryDialog />
      <LayerHost />
    </main>
  );
}
