import { loadAuthClient } from './account-actions';
import { refreshUser } from './account-store';
import { watchPhoneSignIn } from './google-sign-in';

/** Asks the site who is signed in. Never fails: the store tells. */
export const lookAtSession = (): Promise<void> =>
  refreshUser(async () => (await loadAuthClient()).accountSession());

let isStarted = false;

/** Finds out who is signed in, once for each window, and follows it. Completes with the site's first answer. */
export async function startAccount(): Promise<void> {
  if (isStarted) return;
  isStarted = true;
  await lookAtSession();
  // Other tabs and devices sign in and out, too.
  window.addEventListener('focus', () => void lookAtSession());
  // Without a network nobody could tell.
  window.addEventListener('online', () => void lookAtSession());
  watchPhoneSignIn();
}
