import { vaultPlace } from '../back-ends/vault-places';
import { vaultState } from '../session';

/** Reads the vaults opened before into `recent` of `vaultState`. It never fails: an old list is no harm. */
export async function loadRecentVaults(): Promise<void> {
  try {
    const recent = await vaultPlace().recent();
    vaultState.set((state) => ({ ...state, recent }));
  } catch {
    // The list that shows stays.
  }
}

/** Takes a vault out of the list; its files stay where they are. */
export async function forgetRecentVault(key: string): Promise<void> {
  await vaultPlace()
    .forget(key)
    .catch(() => undefined);
  vaultState.set((state) => ({
    ...state,
    recent: state.recent.filter((vault) => vault.key !== key),
  }));
}
