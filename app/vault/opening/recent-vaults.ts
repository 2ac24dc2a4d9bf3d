import { vaultBridge } from '~/base/desktop-door';

import { askShell } from '../back-ends/bridge-vault';
import { forgetFolder, recentFolders, toRecentVaults } from '../back-ends/recent-folders';
import { vaultState } from '../session';

/** Reads the vaults opened before into `recent` of `vaultState`. It never fails: an old list is no harm. */
export async function loadRecentVaults(): Promise<void> {
  try {
    const recent = vaultBridge() ? toRecentVaults(await askShell('recent')) : await recentFolders();
    vaultState.set((state) => ({ ...state, recent }));
  } catch {
    // The list that shows stays.
  }
}

/** Takes a vault out of the list; its files stay where they are. */
export async function forgetRecentVault(key: string): Promise<void> {
  const forgotten = vaultBridge() ? askShell('forgetRecent', { key }) : forgetFolder(key);
  await forgotten.catch(() => undefined);
  vaultState.set((state) => ({
    ...state,
    recent: state.recent.filter((vault) => vault.key !== key),
  }));
}
