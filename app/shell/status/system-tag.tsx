import { useSyncExternalStore } from 'react';

import { syncStateStore, syncTone } from '~/sync/wiring/sync-state';
import { lazyScreen } from '~/ui/lazy-screen';

import { RailTag } from './rail-tag';

const SystemFacts = lazyScreen(() => import('./system-facts').then((file) => file.SystemFacts));

/** How the application itself is doing. */
export function SystemTag() {
  const isOnline = useSyncExternalStore(followConnection, () => navigator.onLine);
  const tone = syncStateStore.use(syncTone);
  const state = !isOnline || tone === 'bad' ? 'bad' : tone === 'ask' ? 'ask' : 'ok';
  return (
    <RailTag
      tag="SYS"
      label={state === 'ok' ? '시스템' : '시스템 — 확인할 것 있음'}
      icon="desk"
      title="시스템"
      className={`is-${state}`}
    >
      <SystemFacts isOnline={isOnline} />
    </RailTag>
  );
}

function followConnection(listener: () => void): () => void {
  window.addEventListener('online', listener);
  window.addEventListener('offline', listener);
  return () => {
    window.removeEventListener('online', listener);
    window.removeEventListener('offline', listener);
  };
}
