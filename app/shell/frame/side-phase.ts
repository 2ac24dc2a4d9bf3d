import { useEffect, useState } from 'react';

import { afterFirstText } from '~/base/first-text';
import { vaultState, type VaultState } from '~/vault/session';

/**
 * For the sidebars: whether a vault is open. When one opens they learn of it a moment late: their lists are drawn
 * after the scroll for which the user waits.
 */
export function useSidePhase(): VaultState['phase'] {
  const phase = vaultState.use((vault) => vault.phase);
  const [isTime, setIsTime] = useState(false);
  useEffect(() => {
    if (phase !== 'ready') return undefined;
    let isShown = true;
    void afterFirstText().then(() => isShown && setIsTime(true));
    return () => {
      isShown = false;
      setIsTime(false);
    };
  }, [phase]);
  return phase === 'ready' && !isTime ? 'opening' : phase;
}
