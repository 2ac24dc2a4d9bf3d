import { randomUUID } from 'node:crypto';

import { minute } from '~/base/durations';

import { Refusal, type Answer, type Call, type SiteParts } from '../site-call';
import type { SiteDatabase } from '../store/site-database';
import type { GooglePerson } from './google-site';
import { ownAddress } from './own-address';
import {
  cookieSecret,
  hashSecret,
  makeSecret,
  startSession,
  type NewSession,
} from './site-sessions';

/** Where Google sends the browser back to. */
export const googleReturn = '/api/auth/callback/google';

const cookieName = 'vesk_google';
const lifetime = 10 * minute;

const backTo = ({ origin }: SiteParts) => origin + googleReturn;

function browserCookie({ origin }: SiteParts, secret: string, age: number): string {
  const secure = origin.startsWith('https:') ? '; Secure' : '';
  return `${cookieName}=${secret}; Path=${googleReturn}; Max-Age=${age}; HttpOnly; SameSite=Lax${secure}`;
}

async function begin({ site, fields }: Call): Promise<Answer> {
  if (fields.provider !== 'google' || !site.google) {
    throw new Refusal(
      501,
      'PROVIDER_NOT_FOUND',
      '이 사이트에서는 구글로 로그인할 수 없어요. 이메일로 로그인해 주세요.',
    );
  }
  const callback = ownAddress(site, fields.callbackURL).href;
  const error_callback = ownAddress(site, fields.errorCallbackURL ?? fields.callbackURL).href;
  const [state, browser] = [makeSecret(), makeSecret()];
  // One secret proves both to us and to Google that the same browser comes back; Google learns its hash.
  const challenge = hashSecret(browser);
  const url = await site.google
    .signInAddress({ back: backTo(site), state, challenge })
    .catch((error: unknown) => {
      console.error(error);
      throw new Refusal(
        502,
        'PROVIDER_SILENT',
        '구글이 답하지 않아요. 잠시 뒤에 다시 시도해 주세요.',
      );
    });
  await site.db
    .insertInto('google_states')
    .values({
      hash: hashSecret(state),
      browser: challenge,
      callback,
      error_callback,
      expires_at: Date.now() + lifetime,
    })
    .execute();
  return { json: { url, redirect: true }, cookie: browserCookie(site, browser, lifetime / 1000) };
}

async function finish({ site, cookies, query }: Call): Promise<Answer> {
  const browser = cookieSecret(cookies, cookieName) ?? '';
  const cookie = browserCookie(site, '', 0);
  const state = await site.db
    .deleteFrom('google_states')
    .where('hash', '=', hashSecret(query.get('state') ?? ''))
    .where('expires_at', '>', Date.now())
    .returning(['browser', 'callback', 'error_callback'])
    .executeTakeFirst();
  const failed = (code: string): Answer => {
    const address = new URL(state?.error_callback ?? '/workspace', site.origin);
    address.searchParams.set('error', code);
    return { location: address.href, cookie };
  };
  // Somebody else's link must not sign this browser in to their account.
  if (!site.google || state?.browser !== hashSecret(browser)) return failed('INVALID_STATE');
  const code = query.get('code');
  if (!code) return failed('ACCESS_DENIED');
  const person = await site.google
    .personOf(code, backTo(site), browser)
    .catch((error: unknown) => console.error(error));
  if (!person) return failed('PROVIDER_FAILED');
  const session = await site.db.change((change) => enter(change, person));
  if (!session) return failed('ACCOUNT_NOT_LINKED');
  await site.feed.lookAgain(session.userId);
  return { location: state.callback, cookie, session };
}

/** Begins a session for the person's account, which may be new; nothing where it would be somebody else's. */
async function enter(
  db: SiteDatabase,
  { subject, email, isVerified }: GooglePerson,
): Promise<NewSession | undefined> {
  const known = await db
    .selectFrom('users')
    .select('id')
    .where('google', '=', subject)
    .executeTakeFirst();
  const userId = known?.id ?? (await join());
  return userId === undefined ? undefined : startSession(db, userId);

  async function join(): Promise<string | undefined> {
    const user = await db
      .selectFrom('users')
      .selectAll()
      .where('email', '=', email)
      .executeTakeFirst();
    if (!user) {
      const id = randomUUID();
      const verified = isVerified ? 1 : 0;
      const made = {
        id,
        email,
        password: null,
        google: subject,
        verified,
        gone: 0,
        created_at: Date.now(),
      };
      await db.insertInto('users').values(made).execute();
      return id;
    }
    if (!isVerified || user.google !== null) return undefined;
    const mine = db.updateTable('users').where('id', '=', user.id);
    await mine.set({ google: subject, verified: 1 }).execute();
    if (!user.verified) {
      // Whoever set this password never showed that the address is theirs.
      await mine.set({ password: null }).execute();
      await db.deleteFrom('sessions').where('user_id', '=', user.id).execute();
      await db.deleteFrom('tokens').where('user_id', '=', user.id).execute();
    }
    return user.id;
  }
}

export const googleAccounts = { begin, finish };
