import { sql, type Kysely } from 'kysely';

/** Times are milliseconds since 1970, yes and no are 1 and 0: all engines understand these. */
export interface SiteTables {
  users: {
    id: string;
    /** In lower case. */
    email: string;
    password: string | null;
    /** Who the user is at Google, whatever their address there. */
    google: string | null;
    /** A mail to the address was answered. */
    verified: number;
    /** Deleted, but for rows that are still being cleared away. */
    gone: number;
    created_at: number;
  };
  sessions: { hash: string; user_id: string; signed_in_at: number; expires_at: number };
  tokens: {
    hash: string;
    kind: string;
    user_id: string;
    signed_in_at: number;
    expires_at: number;
  };
  /** Sign-ins that are on their way through Google. */
  google_states: {
    hash: string;
    /** Of the secret in the cookie of the browser that began it. */
    browser: string;
    callback: string;
    error_callback: string;
    expires_at: number;
  };
  tries: { subject: string; count: number; until: number };
  /** One row, sealed under the key file: it tells whether a site has the right one. */
  key_proofs: { id: number; proof: Uint8Array };
  vaults: {
    /** The id of its history; `id` is the one that the vault's folders carry. */
    sync_id: string;
    id: string;
    user_id: string;
    name: string;
    created_at: number;
    key_id: string;
    wrapped_key: Uint8Array;
    /** The newest `change_seq` of its files. */
    seq: number;
  };
  /** The newest version of each file. */
  files: {
    sync_id: string;
    file_id: string;
    revision: number;
    change_seq: number;
    object_id: string | null;
    bytes: number;
    deleted: number;
    metadata: string;
  };
  objects: {
    /** Two devices may send the same object at once, each sealed in its own way. */
    upload: string;
    sync_id: string;
    object_id: string;
    /** Null until the last part is there; only then the object exists for anybody. */
    bytes: number | null;
    /** The one of the file at which it was committed last. */
    revision: number | null;
    used_since: number | null;
    /** Null while it is a file's newest content. */
    unused_since: number | null;
  };
  parts: { upload: string; number: number; content: Uint8Array };
}

const statementsFor = (bytes: 'blob' | 'bytea') => [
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

/** Makes what isn't there yet. `bytes` is the engine's name for them. */
export async function createTables(db: Kysely<SiteTables>, bytes: 'blob' | 'bytea'): Promise<void> {
  for (const statement of statementsFor(bytes)) await sql.raw(statement).execute(db);
}
