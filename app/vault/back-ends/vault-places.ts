import { vaultBridge } from '~/base/desktop-door';

import { browserPlace } from './browser-place';
import { shellPlace } from './shell-place';
import type { VaultPlace } from './vault-place';

/** Where the vaults of this window lie. */
export const vaultPlace = (): VaultPlace => (vaultBridge() ? shellPlace : browserPlace);
