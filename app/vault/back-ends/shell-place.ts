import { askShell, makeBridgeVault } from './bridge-vault';
import { toRecentVaults } from './recent-folders';
import type { VaultPlace } from './vault-place';

/** On a computer or phone, whose shell opens folders and remembers them. */
export const shellPlace: VaultPlace = {
  canPick: () => true,
  pick: () => fromShell('pick'),
  last: () => fromShell('restore'),
  known: (key) => fromShell('openRecent', { key }),
  ofAccount: async (owner, id, name) =>
    makeBridgeVault(await askShell('managed', { owner, id, name })),
  recent: async () => toRecentVaults(await askShell('recent')),
  forget: (key) => askShell('forgetRecent', { key }),
};

async function fromShell(operation: string, input?: { readonly key: string }) {
  const record = await askShell(operation, input);
  return record ? makeBridgeVault(record) : null;
}
