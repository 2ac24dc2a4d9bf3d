import { randomBytes } from 'node:crypto';

import { fieldsOf, textOf } from '~/base/fields';

import { hashSecret, makeSecret } from '../../site/accounts/site-sessions';
import { unreachable } from './site-road';

const googleSignIn = '/api/auth/sign-in/social';
const longestAnswer = 20_000;

export interface SignInLaunch {
  /** Where the user's browser signs in. */
  readonly address: string;
  /** By which the sign-in is known again when the browser comes back. */
  readonly state: string;
  /**
   * Makes the code that the browser brings one that the site takes. The code alone serves nobody: it comes in an
   * address, and the system shows those to other users and programs.
   */
  readonly completeCode: (code: string) => string;
}

/**
 * Begins the only sign-in that shells know: with Google, at the site that the page names or at another one.
 * Fails with a sentence when the site would turn the user away.
 */
export async function launchSignIn(authorize: unknown, site?: string): Promise<SignInLaunch> {
  const wish = textOf(authorize);
  const wished = URL.canParse(wish) ? new URL(wish) : undefined;
  // Pages know these words, and tell the user to get a newer application.
  if (!wished || wished.href !== `${wished.origin}${googleSignIn}?provider=google`) {
    throw new Error('Invalid desktop authorization');
  }
  const { origin } = new URL(site ?? wished);
  // The browser would learn it, and the application wait in vain.
  await askWhetherGoogleWorks(origin);
  const state = randomBytes(32).toString('hex');
  const secret = makeSecret();
  const query = new URLSearchParams({
    desktop_auth: 'launch',
    authorize: `${origin}${googleSignIn}?provider=google`,
    state,
    return: 'vesk',
    challenge: hashSecret(secret),
  });
  return { address: `${origin}/?${query}`, state, completeCode: (code) => `${code}.${secret}` };
}

async function askWhetherGoogleWorks(origin: string): Promise<void> {
  const answer = await fetch(origin + googleSignIn, {
    method: 'POST',
    headers: { origin, 'content-type': 'application/json' },
    body: JSON.stringify({ provider: 'google', callbackURL: '/' }),
    signal: AbortSignal.timeout(longestAnswer),
  }).catch((cause: unknown) => {
    throw new Error(unreachable(origin), { cause });
  });
  const said: unknown = await answer.json().catch(() => null);
  if (!answer.ok) throw new Error(textOf(fieldsOf(said).message) || unreachable(origin));
}

/** How a sign-in ended: with a code for a session of the application's own, or with an error. */
export interface SignInReturn {
  readonly state: string;
  readonly code?: string;
  readonly error?: string;
}

/** Reads the address that the browser comes back with; nothing for any other, since every page can make some up. */
export function readSignInReturn(address: string): SignInReturn | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, host, pathname, searchParams: query } = new URL(address);
  const state = query.get('state') ?? '';
  const isOurs = protocol === 'vesk:' && host === 'auth' && pathname === '/callback';
  if (!isOurs || !/^[0-9a-f]{64}$/.test(state)) return undefined;
  const code = query.get('code') ?? '';
  if (/^[\w-]{16,2048}$/.test(code)) return { state, code };
  return { state, error: '구글 로그인을 마치지 못했어요. 다시 시도해 주세요.' };
}
