import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { phoneShell } from '~/base/phone-door';

import { makeAccountVault } from '../back-ends/account-vault';
import type { Vault } from '../back-ends/back-end';
import { vaultPlace } from '../back-ends/vault-places';
import { currentSession, vaultState } from '../session';
import { openVault } from './open-vault';
import { ownVault } from './own-vault';
import { loadRecentVaults } from './recent-vaults';
import { identifyVault } from './vault-identity';

/** Whether the user can choose a folder here: through a shell, or with the browser's own picker. */
export const canPickFolder = (): boolean => vaultPlace().canPick();

/**
 * Opens the vault that this window showed before, in a new window that of the last visit; without asking. The
 * functions here never fail: `vaultState` tells.
 */
export const restoreLastVault = (): Promise<void> => {
  const own = ownVault();
  // A phone has a single window, and may have to ask for its folders again.
  if (own === null || phoneShell()) return openLastVault();
  return openChosen(async () => (own === '' ? null : vaultPlace().known(own, false)));
};

/** Opens the vault that was opened last, in whatever window. */
export const openLastVault = (): Promise<void> => openChosen(() => vaultPlace().last());

/** Lets the user pick a folder and opens it. Closing the picker changes nothing. */
export const pickVaultFolder = (): Promise<void> => openChosen(() => vaultPlace().pick());

/** Opens a vault of the recent list. The browser may ask for the folder again, so it needs a click. */
export const openRecentVault = (key: string): Promise<void> =>
  openChosen(() => vaultPlace().known(key, true));

/** Opens a vault of the signed-in user's account. */
export const openAccountVault = (owner: string, id: string, name: string): Promise<void> =>
  openChosen(async () => {
    const vault = await makeAccountVault(owner, id, name);
    await identifyVault(vault, id, name);
    return vault;
  });

/** Opens what was chosen; nothing leaves everything as it is. */
export async function openChosen(choose: () => Promise<Vault | null>): Promise<void> {
  try {
    const vault = await choose().catch(nothingWhenCancelled);
    if (vault) await openVault(vault);
    else if (!currentSession()) vaultState.set((state) => ({ ...state, phase: 'none' }));
  } catch (error) {
    const message = errorText(error);
    appLog('error', '볼트', `열지 못했다 — ${message}`);
    vaultState.set((state) => ({
      ...state,
      phase: currentSession() ? state.phase : 'none',
      error: message,
    }));
  }
  await loadRecentVaults();
}

/** Browsers and phones report a picker that the user closed as a failure of this name. */
function nothingWhenCancelled(error: unknown): null {
  if (error instanceof Error && error.name === 'AbortError') return null;
  throw error;
}
