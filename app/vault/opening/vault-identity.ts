import { decodeUtf8, encodeUtf8, sha256Hex } from '~/base/bytes';
import { isRecord, type Fields } from '~/base/fields';

import { isAccountVaultId } from '../back-ends/account-vault';
import type { Vault } from '../back-ends/back-end';
import { freeTrashPath } from '../files/trash';
import { currentSession, vaultState, type VaultSession } from '../session';

/** Says which vault of the account the folder is. */
const identityPath = '.vesk/vault.json';

interface StoredIdentity {
  readonly fields: Fields;
  readonly hash: string | null;
  /** Set when the file holds something else than an object. */
  readonly unreadable?: Uint8Array;
}

async function readIdentity(vault: Vault): Promise<StoredIdentity> {
  const bytes = await vault.read(identityPath);
  if (!bytes) return { fields: {}, hash: null };
  const hash = await sha256Hex(bytes);
  try {
    const fields: unknown = JSON.parse(decodeUtf8(bytes).text);
    if (isRecord(fields)) return { fields, hash };
  } catch {
    // Told by the answer below.
  }
  return { fields: {}, hash, unreadable: bytes };
}

async function writeIdentity(vault: Vault, stored: StoredIdentity, changes: Fields): Promise<void> {
  const { fields, hash, unreadable } = stored;
  // What can't be read may still be wanted back.
  if (unreadable) await vault.write(await freeTrashPath(vault, identityPath), unreadable, null);
  const text = JSON.stringify({ ...fields, ...changes }, null, 2);
  await vault.write(identityPath, encodeUtf8(text), hash);
}

/** Takes the vault's own name and its account's id into `vaultState`. */
export async function showIdentity(session: VaultSession): Promise<void> {
  const { fields, unreadable } = await readIdentity(session.vault);
  if (unreadable || !session.isOpen) return;
  const { id, name } = fields;
  vaultState.set((state) => ({
    ...state,
    id: typeof id === 'string' && isAccountVaultId(id) ? id : null,
    name: (typeof name === 'string' && name.trim()) || state.name,
  }));
}

/** Makes sure that the folder says which vault of the account it is. */
export async function identifyVault(vault: Vault, id: string, name: string): Promise<void> {
  const stored = await readIdentity(vault);
  if (stored.fields.id !== id) await writeIdentity(vault, stored, { id, name });
}

/** Whether the open vault belongs to an account, and not to a folder that the user chose. */
export function isAccountVault(): boolean {
  const vault = currentSession()?.vault;
  const { id } = vaultState.get();
  return vault !== undefined && id !== null && (vault.managed === true || vault.name === id);
}

/** Gives an open account vault another name. Does nothing for other vaults and for a blank name. */
export async function renameOpenVault(name: string): Promise<void> {
  const session = currentSession();
  if (!session || !isAccountVault() || name.trim() === '') return;
  const { vault } = session;
  const stored = await readIdentity(vault);
  if (stored.fields.name !== name) await writeIdentity(vault, stored, { name });
  if (session.isOpen) vaultState.set((state) => ({ ...state, name }));
}
