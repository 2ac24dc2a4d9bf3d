import { appLog } from '~/base/app-log';
import { vaultBridge } from '~/base/desktop-door';
import { errorText } from '~/base/error-text';
import { phoneShell } from '~/base/phone-door';

import { makeAccountVault } from '../back-ends/account-vault';
import type { Vault } from '../back-ends/back-end';
import { askShell, makeBridgeVault } from '../back-ends/bridge-vault';
import {
  askForAccess,
  askForFolder,
  hasFolderPicker,
  isAccessible,
} from '../back-ends/folder-access';
import { makeFolderVault } from '../back-ends/folder-vault';
import { folderOfKey, lastFolder } from '../back-ends/recent-folders';
import { currentSession, vaultState } from '../session';
import { openVault } from './open-vault';
import { ownVault } from './own-vault';
import { loadRecentVaults } from './recent-vaults';
import { identifyVault } from './vault-identity';

/** Whether the user can choose a folder here: through a shell, or with the browser's own picker. */
export const canPickFolder = (): boolean => vaultBridge() !== undefined || hasFolderPicker();

/**
 * Opens the vault that this window showed before, in a new window that of the last visit; without asking. The
 * functions here never fail: `vaultState` tells.
 */
export const restoreLastVault = (): Promise<void> => {
  const own = ownVault();
  // A phone has a single window, and may have to ask for its folders again.
  if (own === null || phoneShell()) return openLastVault();
  return openChosen(async () => {
    if (own === '') return null;
    if (vaultBridge()) return fromShell('openRecent', { key: own });
    return accessible(await knownFolder(own), own);
  });
};

/** Opens the vault that was opened last, in whatever window. */
export const openLastVault = (): Promise<void> =>
  openChosen(async () => {
    if (vaultBridge()) return fromShell('restore');
    const folder = await lastFolder();
    return folder && accessible(folder);
  });

async function accessible(folder: FileSystemDirectoryHandle, key?: string): Promise<Vault> {
  if (await isAccessible(folder)) return makeFolderVault(folder, key);
  throw new Error('PERMISSION: 보관함 폴더에 다시 접근하도록 허용해 주세요.');
}

async function knownFolder(key: string): Promise<FileSystemDirectoryHandle> {
  const folder = await folderOfKey(key);
  if (!folder) throw new Error('이 폴더를 다시 선택해 주세요.');
  return folder;
}

/** Lets the user pick a folder and opens it. Closing the picker changes nothing. */
export const pickVaultFolder = (): Promise<void> =>
  openChosen(async () =>
    vaultBridge() ? fromShell('pick') : makeFolderVault(await askForFolder()),
  );

/** Opens a vault of the recent list. The browser may ask for the folder again, so it needs a click. */
export const openRecentVault = (key: string): Promise<void> =>
  openChosen(async () => {
    if (vaultBridge()) return fromShell('openRecent', { key });
    const folder = await knownFolder(key);
    if (!(await askForAccess(folder))) throw new Error('폴더 읽기·쓰기 권한이 필요합니다.');
    return makeFolderVault(folder, key);
  });

/** Opens a vault of the signed-in user's account. */
export const openAccountVault = (owner: string, id: string, name: string): Promise<void> =>
  openChosen(async () => {
    const vault = await makeAccountVault(owner, id, name);
    await identifyVault(vault, id, name);
    return vault;
  });

async function fromShell(operation: string, input?: { readonly key: string }) {
  const record = await askShell(operation, input);
  return record ? makeBridgeVault(record) : null;
}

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
