import { engineHost } from '~/base/servant-door';
import type { Store } from '~/base/store';

import { startOver } from './phone-asks';

export interface AccountState {
  /** The site was asked who is signed in, whether or not it answered. */
  readonly ready: boolean;
  readonly user: { readonly id: string } | null;
  /** Why it didn't, or why signing in failed. */
  readonly error: string | null;
}

/**
 * Joins the user's phones with the servants of their desktop: this window is one or the other. The guild has to be
 * told who is signed in, for accounts live a floor above.
 */
export async function startRelay(account: Pick<Store<AccountState>, 'get' | 'subscribe'>) {
  const host = engineHost() && (await import('./relay-host')).startRelayHost();
  let last: unknown;
  /** As long as the site didn't answer, somebody may be signed in. */
  let isUnknown = true;
  const look = () => {
    const { ready, user, error } = account.get();
    if (!ready) return;
    isUnknown &&= !user && error !== null;
    const now = user?.id ?? isUnknown;
    if (now === last) return;
    last = now;
    if (host) host(now !== false);
    else startOver(now);
  };
  account.subscribe(look);
  look();
}
