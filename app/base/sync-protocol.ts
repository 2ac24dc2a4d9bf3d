import { mostFileBytes } from './file-limit';

/** What a device and its site tell each other about a synced vault. The site reads none of the contents. */

/** One version of a file, as the site keeps it. */
export interface SealedRow {
  /** 64 lower-case hexadecimal characters, the same for every version of one path. */
  readonly file_id: string;
  /** From 1, one more than the revision that its writer last agreed on. */
  readonly revision: number;
  /** Names the sealed content, like `file_id`; null for a deletion. */
  readonly object_id: string | null;
  /** Of the sealed content; 0 for a deletion. */
  readonly bytes: number;
  readonly deleted: boolean;
  /** Path, hash and size, sealed, as base64. */
  readonly metadata: string;
}

export interface ChangeRow extends SealedRow {
  /** The row's place among all changes of its vault: 1, 2, 3 … without gaps as they are made. */
  readonly change_seq: number;
  /** The sealed content of a small file as base64, where the site sends it along. */
  readonly content?: string;
}

export interface CommitItem {
  /** The file's revision that this version replaces; 0 where the site has none. */
  readonly expected: number;
  /**
   * The `object_id` of that revision: revisions count anew where a site returned to an older copy of its data. Older
   * devices don't tell it, nor do older sites ask.
   */
  readonly replaces?: string | null;
  readonly row: SealedRow;
  /**
   * The sealed content of a small file as base64, or null where it was uploaded before. An older site doesn't store it,
   * and refuses the item though it names the newest revision.
   */
  readonly content: string | null;
}

/** The answer to one `CommitItem`, in the order of the items. */
export interface CommitAnswer {
  readonly accepted: boolean;
  /** Of an accepted item its row's revision, even if newer ones followed; of another one the file's newest. */
  readonly revision: number;
}

/** What the change feed sends. */
export interface FeedMessage {
  readonly rows: readonly ChangeRow[];
  /** The newest `change_seq` of the vault. */
  readonly seq: number;
  /** The newest one before these rows. */
  readonly before: number;
}

/** The answer to connecting a vault. */
export interface ConnectedVault {
  readonly owner_id: string;
  readonly id: string;
  readonly name: string;
  readonly sync_id: string;
  readonly key_id: string;
  /** The vault's key, 32 bytes as base64. */
  readonly root_key: string;
}

export interface ListedVault {
  readonly id: string;
  readonly name: string;
  readonly created_at: string;
}

/** The sub-protocol that the change feed's socket asks for. */
export const feedProtocol = 'vesk-sync';

/** What sealing adds to any content: version, initialisation vector and tag. */
export const sealOverhead = 29;
export const mostSealedBytes = mostFileBytes + sealOverhead;
export const mostMetadataLength = 8_192;

export const changesPerPage = 500;
export const mostCommitItems = 100;
/** Of the base64 text of all contents in one commit. */
export const mostCommitContent = 1024 * 1024;
/** Sealed contents up to this size travel within commits and change rows. */
export const mostInlineBytes = 32 * 1024 + sealOverhead;

const vaultIdForm = /^[\w-]{8,80}$/;
const sealedIdForm = /^[0-9a-f]{64}$/;

/** Whether this may be the id of a vault or of its sync history. */
export const isVaultId = (value: unknown): value is string =>
  typeof value === 'string' && vaultIdForm.test(value);

/** Whether this has the form of a `file_id`, an `object_id` or the hash of a content. */
export const isSealedId = (value: unknown): value is string =>
  typeof value === 'string' && sealedIdForm.test(value);
