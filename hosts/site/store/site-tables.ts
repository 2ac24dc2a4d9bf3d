/**
 * What `site-steps.ts` made. Times are milliseconds since 1970, yes and no are 1 and 0: all engines understand these.
 */
export interface SiteTables {
  /** One row for each step that was taken. */
  steps: { number: number };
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
