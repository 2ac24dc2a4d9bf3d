import { expectFirstText } from '~/base/first-text';
import { whenIdle } from '~/base/page-life';
import { storeHolds } from '~/base/patience';
import { journalDate } from '~/grammar/places';
import { lazyScreen } from '~/ui/lazy-screen';
import { openDoc } from '~/vault/documents/documents';
import { currentSession, vaultState, type VaultSession, type VaultState } from '~/vault/session';
import { activeDocStore } from '~/workspace/tabs/active-scroll';
import { isFileTab, parseTabId } from '~/workspace/tabs/tab-ids';
import { focusedGroup, mainGroups, type TabLayout } from '~/workspace/tabs/tab-layout';
import { currentLayout, tabLayoutStore } from '~/workspace/tabs/tabs';

import { preloadStage } from '../pages/stage-pages';

/** In ms. */
const longestWait = 5_000;

/** The scroll editor, a download of its own. */
export const PaneEditor = lazyScreen(() =>
  import('~/notes/editor/scroll-editor').then((file) => file.ScrollEditor),
);

const shownTabs = (layout: TabLayout): readonly string[] =>
  mainGroups(layout).flatMap(({ active }) => active ?? []);

const showsScroll = (layout: TabLayout): boolean => shownTabs(layout).some(isFileTab);

/**
 * Fetches what the user was at last while the vault still opens. A scroll comes before all that an opening vault has
 * to read. Without one, the editor is fetched when the page has nothing to do.
 */
export function startPaneDownloads(): () => void {
  const layouts = Object.values(tabLayoutStore.get().byVault);
  for (const tab of layouts.flatMap(shownTabs).map(parseTabId)) {
    if (tab.kind === 'stage') preloadStage(tab.id);
  }
  if (!layouts.some(showsScroll)) {
    whenIdle(() => void PaneEditor.preload());
  } else {
    void PaneEditor.preload();
    expectFirstText(firstText());
  }
  let session = currentSession();
  return vaultState.subscribe(() => {
    if (session === currentSession()) return;
    session = currentSession();
    if (!session || !showsScroll(currentLayout())) return;
    expectFirstText(firstText());
    // What fails here fails again in the editor, which tells it.
    readAhead(session).catch(() => undefined);
  });
}

/** Reads the scroll that is about to show while the panes are still being drawn. */
async function readAhead(session: VaultSession): Promise<void> {
  const { active } = focusedGroup(currentLayout());
  if (active === null || !isFileTab(active)) return;
  await openDoc(active, { draft: journalDate(active) !== null }, session);
}

/** Completes when a scroll was painted, or the vault that opens shows something else. */
async function firstText(): Promise<void> {
  // The scroll of the vault before may still be shown.
  const before = activeDocStore.get();
  const showsNone = ({ phase }: VaultState) =>
    phase === 'none' || (phase === 'ready' && !showsScroll(currentLayout()));
  await Promise.race([
    storeHolds(activeDocStore, (shown) => shown !== before && shown.path !== null, longestWait),
    storeHolds(vaultState, showsNone, longestWait),
  ]);
  await new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
  });
}
