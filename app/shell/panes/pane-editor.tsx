import { expectFirstText } from '~/base/first-text';
import { whenIdle } from '~/base/page-life';
import { storeHolds } from '~/base/patience';
import { journalDate } from '~/grammar/places';
import { lazyScreen } from '~/ui/lazy-screen';
import { openDoc } from '~/vault/documents/documents';
import { currentSession, vaultState, type VaultState } from '~/vault/session';
import { activeDocStore } from '~/workspace/tabs/active-scroll';
import { isFileTab } from '~/workspace/tabs/tab-ids';
import { focusedGroup, mainGroups, type TabLayout } from '~/workspace/tabs/tab-layout';
import { currentLayout, tabLayoutStore } from '~/workspace/tabs/tabs';

/** In ms. */
const longestWait = 5_000;

/** The scroll editor, a download of its own. */
export const PaneEditor = lazyScreen(() =>
  import('~/notes/editor/scroll-editor').then((file) => file.ScrollEditor),
);

const showsScroll = (layout: TabLayout): boolean =>
  mainGroups(layout).some(({ active }) => active !== null && isFileTab(active));

/**
 * Fetches the editor ahead of need: at once when the user was last in a scroll, which then comes before all that
 * an opening vault has to read; else when the page has nothing to do.
 */
export function startEditorDownload(): void {
  if (!Object.values(tabLayoutStore.get().byVault).some(showsScroll)) {
    whenIdle(() => PaneEditor.preload());
    return;
  }
  PaneEditor.preload();
  expectFirstText(firstText());
  // What fails here fails again in the editor, which tells it.
  readAhead().catch(() => undefined);
}

/** Reads the scroll that is about to show while the panes are still being drawn. */
async function readAhead(): Promise<void> {
  await storeHolds(vaultState, ({ key }) => key !== '', longestWait);
  const { active } = focusedGroup(currentLayout());
  const session = currentSession();
  if (!session || active === null || !isFileTab(active)) return;
  await openDoc(active, { draft: journalDate(active) !== null }, session);
}

/** Completes when a scroll was painted, or the vault that opens shows something else. */
async function firstText(): Promise<void> {
  const showsNone = ({ phase }: VaultState) =>
    phase === 'none' || (phase === 'ready' && !showsScroll(currentLayout()));
  await Promise.race([
    storeHolds(activeDocStore, ({ path }) => path !== null, longestWait),
    storeHolds(vaultState, showsNone, longestWait),
  ]);
  await new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
  });
}
