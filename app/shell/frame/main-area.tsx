import { vaultState } from '~/vault/session';
import { modeRegistry } from '~/workspace/mode-registry';
import { shellStore } from '~/workspace/shell-state';

import { TabColumns } from '../panes/tab-columns';
import { BottomPanel } from './bottom-panel';
import { VaultStart } from './vault-start';

import './main-area.css';

/** What the user writes and reads; without a vault, the way to one. */
export function MainArea() {
  const phase = vaultState.use((vault) => vault.phase);
  const panelOpen = shellStore.use((shell) => shell.panelOpen);
  const views = modeRegistry.use((registry) => registry.views);
  return (
    <main className="vk-main">
      {phase === 'ready' ? (
        <TabColumns views={views} />
      ) : (
        <div className="vk-sheet vk-no-vault">
          {phase === 'opening' ? (
            <p className="vk-wait" role="status">
              볼트를 여는 중…
            </p>
          ) : (
            <VaultStart />
          )}
        </div>
      )}
      {panelOpen && <BottomPanel />}
    </main>
  );
}
