import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { vaultState } from '~/vault/session';

import { normalizeLayout } from './saved-layout';
import { isFileTab } from './tab-ids';
import * as layouts from './tab-layout';
import type { TabLayout } from './tab-layout';

interface StoredLayouts {
  /** By the vault's key. */
  readonly byVault: Readonly<Record<string, TabLayout>>;
}

/** The tab layouts of all vaults that were opened on this device. */
export const tabLayoutStore = createStore<StoredLayouts>(
  { byVault: {} },
  { key: 'vesk-tabs-v1', restore: restoreLayouts },
);

export function restoreLayouts(saved: unknown): StoredLayouts {
  const entries = Object.entries(fieldsOf(fieldsOf(saved).byVault));
  return {
    byVault: Object.fromEntries(entries.map(([key, layout]) => [key, normalizeLayout(layout)])),
  };
}

// What a vault shows until its first change is stored.
const untouched = new Map<string, TabLayout>();

function layoutOf({ byVault }: StoredLayouts, key: string): TabLayout {
  const layout = (Object.hasOwn(byVault, key) ? byVault[key] : undefined) ?? untouched.get(key);
  if (layout) return layout;
  const fresh = layouts.makeLayout();
  untouched.set(key, fresh);
  return fresh;
}

/** The layout of the open vault. */
export const currentLayout = (): TabLayout => layoutOf(tabLayoutStore.get(), vaultState.get().key);

/** For screens: the layout of the open vault. */
export function useTabLayout(): TabLayout {
  const key = vaultState.use((state) => state.key);
  return tabLayoutStore.use((stored) => layoutOf(stored, key));
}

interface FocusedTabs {
  readonly open: readonly string[];
  readonly active: string | null;
  /** The active tab when it is a scroll. */
  readonly file: string | null;
  /** The scrolls opened last in this vault, in any group. */
  readonly recent: readonly string[];
}

/** For screens: the tabs of the focused main group. */
export function useFocusedTabs(): FocusedTabs {
  const layout = useTabLayout();
  const { open, active } = layouts.focusedGroup(layout);
  const file = active !== null && isFileTab(active) ? active : null;
  return { open, active, file, recent: layout.recent };
}

/** Turns an operation on layouts into one on the open vault's; without a vault it does nothing. */
function onOpenVault<Arguments extends readonly unknown[]>(
  operation: (layout: TabLayout, ...args: Arguments) => TabLayout,
): (...args: Arguments) => void {
  return (...args) => {
    const { key } = vaultState.get();
    if (key === '') return;
    const layout = currentLayout();
    const next = operation(layout, ...args);
    if (next === layout) return;
    tabLayoutStore.set(({ byVault }) => ({ byVault: { ...byVault, [key]: next } }));
  };
}

/** The tab that was asked for last in the main area. Tells of each time, also when it was showing already. */
export const askedTabStore = createStore<{ readonly tab: string | null }>({ tab: null });

/** Lets an operation that shows a tab tell of it. */
const asking =
  <Arguments extends readonly [tab: string, ...others: readonly unknown[]]>(
    show: (...args: Arguments) => void,
  ): ((...args: Arguments) => void) =>
  (...args) => {
    show(...args);
    const [tab] = args;
    if (layouts.focusedGroup(currentLayout()).active === tab) askedTabStore.set({ tab });
  };

/**
 * Opens a tab in place of the active one of the given group, else of the focused group; with
 * `newTab` beside it. A stage or module that is open somewhere is shown there.
 */
export const openTab = asking(onOpenVault(layouts.openTab));
/** Opens a scroll as `openTab` does. */
export const openScroll = openTab;
export const activateTab = asking(onOpenVault(layouts.activateTab));
export const showHome = onOpenVault(layouts.showHome);
/** Closes the tab in one group. The scroll's text is saved when that was its last tab. */
export const closeTab = onOpenVault(layouts.closeTab);
export const closeTabEverywhere = onOpenVault(layouts.closeTabEverywhere);
export const focusGroup = onOpenVault(layouts.focusGroup);
/** Shows the tab in a new group on that side of its own; a scroll then stands in both. */
export const splitTab = onOpenVault(layouts.splitTab);
/** Takes the tab id, its group, the group beside which the new one comes, and the side. */
export const moveTabToNewGroup = onOpenVault(layouts.moveTabToNewGroup);
/** Takes the tab id, its group and the group to which it goes. */
export const moveTab = onOpenVault(layouts.moveTab);
export const resizeColumns = onOpenVault(layouts.resizeColumns);
export const resizeGroups = onOpenVault(layouts.resizeGroups);
export const setupDock = onOpenVault(layouts.setupDock);
export const singleTabLayout = onOpenVault(layouts.singleTabLayout);
export const dropMissingTabs = onOpenVault(layouts.dropMissingTabs);
export const renameTabPaths = onOpenVault(layouts.renameTabPaths);
