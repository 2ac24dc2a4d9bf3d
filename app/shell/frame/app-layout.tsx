import { useCallback, useEffect, useState } from 'react';

import { whenIdle } from '~/base/page-life';
import { LayerHost } from '~/ui/layer-host';
import { expectedScreen, preloadScreens } from '~/ui/lazy-screen';
import { historyDialogStore } from '~/workspace/history-request';
import { phonePaneStore } from '~/workspace/phone-panes';
import { shellStore } from '~/workspace/shell-state';

import { CommandPalette } from '../palette/command-palette';
import { StatusBar } from '../status/status-bar';
import { MainArea } from './main-area';
import { Rail } from './rail';
import { useShortcuts } from './shortcuts';
import { LeftSidebar, RightSidebar } from './side-areas';
import { TopBar } from './top-bar';

import './app-layout.css';

const HistoryDialog = expectedScreen(() =>
  import('../history/history-dialog').then((file) => file.HistoryDialog),
);

/** The main window. */
export function AppLayout() {
  const [searching, setSearching] = useState(false);
  const toggleSearch = useCallback(() => setSearching((open) => !open), []);
  const pane = phonePaneStore.use();
  const leftOpen = shellStore.use(({ sideClosed, stage }) => !sideClosed[stage]);
  const rightOpen = shellStore.use((shell) => shell.rightOpen);
  const hasHistory = historyDialogStore.use(({ path }) => path !== null);
  useShortcuts(toggleSearch);
  useEffect(() => whenIdle(preloadScreens), []);

  const states = [!leftOpen && 'is-left-shut', !rightOpen && 'is-right-shut'];
  return (
    <div className={['vk-app', ...states].filter(Boolean).join(' ')} data-pane={pane}>
      <TopBar onSearch={toggleSearch} />
      <Rail />
      <LeftSidebar />
      <MainArea />
      <RightSidebar />
      <StatusBar />
      {searching && <CommandPalette close={toggleSearch} />}
      {hasHistory && <HistoryDialog />}
      <LayerHost />
    </div>
  );
}
