import { createHash, randomBytes } from 'node:crypto';

import { day } from '~/base/durations';

import type { SiteDatabase } from '../store/site-database';

const lifetime = 30 * day;
const sessionName = 'vesk_session';
const accountName = 'vesk_account';

export interface Session {
  readonly hash: string;
  readonly userId: string;
  readonly email: string;
  /** When the user last proved who they are. */
  readonly signedInAt: number;
  readonly expiresAt: number;
  /** Whether the history that was asked for is that of the user's own vault. */
  readonly ownsVault: boolean;
}

/** What its browser gets. Nobody finds the secret in the database. */
export interface NewSession {
  readonly secret: string;
  readonly userId: string;
}

/** 32 random bytes as text, for an address or a cookie. */
export const makeSecret = (): string => randomBytes(32).toString('base64url');

/** Only this is stored: whoever reads the database can't sign in with it. */
export const hashSecret = (secret: string): string =>
  createHash('sha256').update(secret).digest('base64url');

/** What the browser's cookie of that name says, if anything. */
export function cookieSecret(header = '', wanted = sessionName): string | undefined {
  for (const cookie of header.split(';')) {
    const [name = '', value] = cookie.split('=');
    if (name.trim() === wanted) return value?.trim();
  }
  return undefined;
}

/** The session of that secret, if it is a living one. `syncId` names a vault's history, or nothing. */
export async function sessionOf(
  db: SiteDatabase,
  secret: string | undefined,
  syncId: string,
): Promise<Session | undefined> {
  if (!secret) return undefined;
  const row = await db
    .selectFrom('sessions')
    .innerJoin('users', 'users.id', 'sessions.user_id')
    .leftJoin('vaults', (join) =>
      join.onRef('vaults.user_id', '=', 'users.id').on('sync_id', '=', syncId),
    )
    .select(['hash', 'users.id', 'email', 'signed_in_at', 'expires_at', 'sync_id'])
    .where('hash', '=', hashSecret(secret))
    .where('expires_at', '>', Date.now())
    .executeTakeFirst();
  return (
    row && {
      hash: row.hash,
      userId: row.id,
      email: row.email,
      signedInAt: row.signed_in_at,
      expiresAt: row.expires_at,
      ownsVault: row.sync_id !== null,
    }
  );
}

/** The account as it is now; whoever else changes it waits until `change` is made. */
export const holdUser = (change: SiteDatabase, userId: string) =>
  change
    .updateTable('users')
    .set((eb) => ({ gone: eb.ref('gone') }))
    .where('id', '=', userId)
    .returning(['id', 'email', 'password'])
    .executeTakeFirst();

/** Begins a session. */
export async function startSession(
  db: SiteDatabase,
  userId: string,
  signedInAt = Date.now(),
): Promise<NewSession> {
  const secret = makeSecret();
  await db
    .insertInto('sessions')
    .values({
      hash: hashSecret(secret),
      user_id: userId,
      signed_in_at: signedInAt,
      expires_at: Date.now() + lifetime,
    })
    .execute();
  return { secret, userId };
}

/** Lets a session that is in use live on. True when the browser's cookie has to follow. */
export async function prolongSession(db: SiteDatabase, session: Session): Promise<boolean> {
  const now = Date.now();
  if (session.expiresAt > now + lifetime - day) return false;
  await db
    .updateTable('sessions')
    .set({ expires_at: now + lifetime })
    .where('hash', '=', session.hash)
    .execute();
  return true;
}

export const endSession = (db: SiteDatabase, { hash }: Session): Promise<unknown> =>
  db.deleteFrom('sessions').where('hash', '=', hash).execute();

/**
 * The headers that give the browser its session, or take it away. The second cookie proves nothing: where
 * several sites run side by side, a balancer sends each account to one of them by it.
 */
export function sessionCookies(origin: string, session: NewSession | null): readonly string[] {
  const age = session ? lifetime / 1000 : 0;
  const secure = origin.startsWith('https:') ? '; Secure' : '';
  const rules = `; Path=/api; Max-Age=${age}; HttpOnly; SameSite=Lax${secure}`;
  return [
    `${sessionName}=${session?.secret ?? ''}${rules}`,
    `${accountName}=${session ? hashSecret(session.userId) : ''}${rules}`,
  ];
}
