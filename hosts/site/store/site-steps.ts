import { sql, type Kysely } from 'kysely';

import type { SiteTables } from './site-tables';

/** The engine's name for bytes. */
type Bytes = 'blob' | 'bytea';

/** The first sites have these tables without any note of a step. */
const firstTables = (bytes: Bytes) => [
  `create table if not exists users (
    id text primary key, email text not null unique, password text, google text unique,
    verified integer not null, gone integer not null, created_at bigint not null)`,
  `create table if not exists sessions (
    hash text primary key, user_id text not null references users on delete cascade,
    signed_in_at bigint not null, expires_at bigint not null)`,
  `create index if not exists sessions_user on sessions (user_id)`,
  `create table if not exists tokens (
    hash text primary key, kind text not null, user_id text not null references users on delete cascade,
    signed_in_at bigint not null, expires_at bigint not null)`,
  `create index if not exists tokens_user on tokens (user_id)`,
  `create table if not exists google_states (
    hash text primary key, browser text not null, callback text not null,
    error_callback text not null, expires_at bigint not null)`,
  `create table if not exists tries (
    subject text primary key, count integer not null, until bigint not null)`,
  `create table if not exists key_proofs (id integer primary key, proof ${bytes} not null)`,
  `create table if not exists vaults (
    sync_id text primary key, id text not null unique,
    user_id text not null references users on delete cascade, name text not null,
    created_at bigint not null, key_id text not null, wrapped_key ${bytes} not null, seq bigint not null)`,
  `create index if not exists vaults_user on vaults (user_id)`,
  `create table if not exists files (
    sync_id text not null references vaults on delete cascade, file_id text not null,
    revision bigint not null, change_seq bigint not null, object_id text, bytes bigint not null,
    deleted integer not null, metadata text not null, primary key (sync_id, file_id))`,
  `create unique index if not exists files_order on files (sync_id, change_seq)`,
  `create table if not exists objects (
    upload text primary key, sync_id text not null references vaults on delete cascade,
    object_id text not null, bytes bigint, revision bigint, used_since bigint, unused_since bigint)`,
  `create unique index if not exists objects_there on objects (sync_id, object_id)
    where bytes is not null`,
  `create index if not exists objects_vault on objects (sync_id)`,
  `create index if not exists objects_unused on objects (unused_since)
    where unused_since is not null`,
  `create table if not exists parts (
    upload text not null references objects on delete cascade, number integer not null,
    content ${bytes} not null, primary key (upload, number))`,
];

/**
 * How the tables came to be what they are, step by step. Sites have taken them: change none, add one at the end. It
 * only adds, and rows may do without it, since machines of the version before go on beside it.
 */
const steps: readonly ((bytes: Bytes) => readonly string[])[] = [firstTables];

/** Takes the steps that this database hasn't taken yet. One that has taken more is as good. */
export async function takeSteps(db: Kysely<SiteTables>, bytes: Bytes): Promise<void> {
  await sql`create table if not exists steps (number integer primary key)`.execute(db);
  const taken = new Set((await db.selectFrom('steps').select('number').execute()).map(numberOf));
  for (const [at, statements] of steps.entries()) {
    const number = at + 1;
    if (taken.has(number)) continue;
    // Of two sites that start at once, the second one waits here.
    await db.insertInto('steps').values({ number }).execute();
    for (const statement of statements(bytes)) await sql.raw(statement).execute(db);
  }
}

const numberOf = ({ number }: SiteTables['steps']) => number;
