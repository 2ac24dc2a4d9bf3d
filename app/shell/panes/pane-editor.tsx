import { whenIdle } from '~/base/page-life';
import { lazyScreen } from '~/ui/lazy-screen';
import { isFileTab } from '~/workspace/tabs/tab-ids';
import { mainGroups } from '~/workspace/tabs/tab-layout';
import { tabLayoutStore } from '~/workspace/tabs/tabs';

/** The scroll editor, a download of its own. */
export const PaneEditor = lazyScreen(() =>
  import('~/notes/editor/scroll-editor').then((file) => file.ScrollEditor),
);

/**
 * Fetches the editor ahead of need: at once when the user was last in a scroll, so that it arrives
 * with the vault, else when the page has nothing to do.
 */
export function startEditorDownload(): () => void {
  const showsScroll = Object.values(tabLayoutStore.get().byVault)
    .flatMap(mainGroups)
    .some(({ active }) => active !== null && isFileTab(active));
  if (!showsScroll) return whenIdle(() => PaneEditor.preload());
  PaneEditor.preload();
  return () => undefined;
}
