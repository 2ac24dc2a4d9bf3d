import type { ReactNode } from 'react';

import { SettingsCard } from '~/ui/settings-rows';
import { vaultState } from '~/vault/session';

/** Settings that lie in the vault. */
export function NeedsVault({ children }: { readonly children: ReactNode }) {
  const isReady = vaultState.use((vault) => vault.phase === 'ready');
  if (isReady) return children;
  return (
    <SettingsCard>
      <p>볼트를 열면 여기서 고를 수 있어요.</p>
    </SettingsCard>
  );
}
