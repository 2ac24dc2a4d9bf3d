import { createStore } from '~/base/store';

import type { SyncPlan, SyncStatus } from '../engine/sync-types';

export type SyncState =
  | { readonly phase: 'off'; readonly reason: 'no-vault' | 'signed-out' }
  | { readonly phase: 'connecting' }
  /** The first sync of this vault waits for the user's word. */
  | { readonly phase: 'preview'; readonly plan: SyncPlan }
  | { readonly phase: 'failed'; readonly error: string }
  | {
      readonly phase: 'on';
      readonly status: SyncStatus;
      /** The browser has no network. */
      readonly offline: boolean;
    };

/** How the open vault and its copy at the site stand to each other. */
export const syncStateStore = createStore<SyncState>({ phase: 'off', reason: 'no-vault' });

/** The state as the colour of a dot. */
export function syncTone(state: SyncState): 'bad' | 'ask' | 'busy' | 'calm' {
  if (state.phase === 'failed') return 'bad';
  if (state.phase === 'preview') return 'ask';
  if (state.phase !== 'on') return 'calm';
  if (state.status.phase === 'error') return 'bad';
  return state.status.phase === 'syncing' ? 'busy' : 'calm';
}
