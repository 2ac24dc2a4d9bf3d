import type { Vault } from './back-end';
import { vaultPlace } from './vault-places';

const ownerForm = /^[\da-f-]{36}$/i;
const vaultForm = /^[\w-]{8,80}$/;

/** Whether the text can be an account's id of a vault. */
export const isAccountVaultId = (id: string): boolean => vaultForm.test(id);

/** A vault of the user's account: in a folder that the shell manages, else in the browser's own storage. */
export async function makeAccountVault(owner: string, id: string, name: string): Promise<Vault> {
  if (!ownerForm.test(owner) || !isAccountVaultId(id)) {
    throw new Error('계정 보관함 주소가 올바르지 않습니다.');
  }
  return vaultPlace().ofAccount(owner, id, name);
}
