import { day, hour, minute } from '~/base/durations';

import type { SiteDatabase } from '../store/site-database';
import { hashSecret, makeSecret } from './site-sessions';

/** How long each kind works. */
const lifetimes = {
  verify: day,
  reset: hour,
  'one-time': 3 * minute,
};

/** The same in the words of the mails. */
export const saidLifetimes = { verify: '하루', reset: '한 시간' };

type TokenKind = keyof typeof lifetimes;

/**
 * A token that works once. It remembers when its user signed in. With the hash of a secret as its `challenge`, it
 * is spent together with that secret only: see `provenToken`.
 */
export async function makeToken(
  db: SiteDatabase,
  kind: TokenKind,
  userId: string,
  signedInAt = Date.now(),
  challenge = '',
): Promise<string> {
  const token = makeSecret();
  await db
    .insertInto('tokens')
    .values({
      hash: hashSecret(challenge ? `${token}.${challenge}` : token),
      kind,
      user_id: userId,
      signed_in_at: signedInAt,
      expires_at: Date.now() + lifetimes[kind],
    })
    .execute();
  return token;
}

/** What to spend for "token.secret"; a token without a secret as it is. */
export function provenToken(given: string): string {
  const [token = '', secret] = given.split('.');
  return secret === undefined ? token : `${token}.${hashSecret(secret)}`;
}

/** Whose token it was. Of two who come with the same one, only the first gets an answer. */
export async function spendToken(
  db: SiteDatabase,
  kind: TokenKind,
  token: string,
): Promise<{ readonly userId: string; readonly signedInAt: number } | undefined> {
  const used = await db
    .deleteFrom('tokens')
    .where('hash', '=', hashSecret(token))
    .where('kind', '=', kind)
    .where('expires_at', '>', Date.now())
    .returning(['user_id', 'signed_in_at'])
    .executeTakeFirst();
  return used && { userId: used.user_id, signedInAt: used.signed_in_at };
}
