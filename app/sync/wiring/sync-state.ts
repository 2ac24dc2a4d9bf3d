import { createStore } from '~/base/store';

import type { SyncPlan, SyncStatus } from '../engine/sync-types';

export type SyncState =
  /** A folder of the user's own belongs to no account. */
  | { readonly phase: 'off'; readonly reason: 'no-vault' | 'signed-out' | 'own-folder' }
  | { readonly phase: 'connecting' }
  /** The first sync of this vault waits for the user's word. */
  | { readonly phase: 'preview'; readonly plan: SyncPlan }
  | {
      readonly phase: 'failed';
      readonly error: string;
      /** Once the network or the user is back, it is tried again. */
      readonly isPassing: boolean;
    }
  | {
      readonly phase: 'on';
      readonly status: SyncStatus;
      /** The browser has no network. */
      readonly offline: boolean;
    };

/** How the open vault and its copy at the site stand to each other. */
export const syncStateStore = createStore<SyncState>({ phase: 'off', reason: 'no-vault' });

/** Whether the open vault is an account's whose files have yet to come to this device for the first time. */
export const arrivalStore = createStore(false);

/** The state as the colour of a dot. */
export function syncTone(state: SyncState): 'bad' | 'ask' | 'busy' | 'calm' {
  if (state.phase === 'failed') return 'bad';
  if (state.phase === 'preview') return 'ask';
  if (state.phase !== 'on') return 'calm';
  if (state.status.phase === 'error') return 'bad';
  return state.status.phase === 'syncing' ? 'busy' : 'calm';
}
