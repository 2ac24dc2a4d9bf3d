import { sha256Hex } from '~/base/bytes';
import { localGet, localPut } from '~/base/device-database';

import type { VaultSession } from '../session';

const codeFile = /^\.vesk\/modes\/[^/]+\/main\.js$/;
const keyOf = ({ key }: VaultSession, path: string): string => `synced-code:${key}:${path}`;

/**
 * Notes what sync is about to write where a plug-in's code lies. Other windows hear of it as of any program's change,
 * but whoever is signed in to the account elsewhere isn't the user at this device.
 */
export async function noteSyncedCode(
  session: VaultSession,
  path: string,
  bytes: Uint8Array | null,
): Promise<void> {
  if (bytes && codeFile.test(path)) await localPut(keyOf(session, path), await sha256Hex(bytes));
}

/** Whether sync brought what this file holds. */
export const isSyncedCode = async (
  session: VaultSession,
  path: string,
  hash: string,
): Promise<boolean> => (await localGet(keyOf(session, path))) === hash;
