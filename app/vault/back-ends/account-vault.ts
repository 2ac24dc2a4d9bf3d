import { vaultBridge } from '~/base/desktop-door';

import type { Vault } from './back-end';
import { askShell, makeBridgeVault } from './bridge-vault';
import { makeFolderVault } from './folder-vault';

const ownerForm = /^[\da-f-]{36}$/i;
const vaultForm = /^[\w-]{8,80}$/;

/** Whether the text can be an account's id of a vault. */
export const isAccountVaultId = (id: string): boolean => vaultForm.test(id);

/** A vault of the user's account: in a folder that the shell manages, else in the browser's own storage. */
export async function makeAccountVault(owner: string, id: string, name: string): Promise<Vault> {
  if (!ownerForm.test(owner) || !isAccountVaultId(id)) {
    throw new Error('계정 보관함 주소가 올바르지 않습니다.');
  }
  if (vaultBridge()) return makeBridgeVault(await askShell('managed', { owner, id, name }));
  let folder = await navigator.storage.getDirectory();
  for (const step of ['vesk-accounts', owner, id]) {
    folder = await folder.getDirectoryHandle(step, { create: true });
  }
  return makeFolderVault(folder);
}
