/** A content hash and the time of the last modification in ms. */
export interface FileStamp {
  readonly h: string;
  readonly m: number;
}

/**
 * One vault as a back-end offers it. Every path obeys `checkVaultPath`. A write or removal names the
 * hash of the content last read, or null when there must be no file, and otherwise fails with a
 * message that begins with "FILE_CHANGED: ".
 */
export interface Vault {
  readonly name: string;
  /** Tells this vault from others on this device, from one start to the next. */
  readonly key: string;
  /** On a phone, the shared folder that holds the vault. */
  readonly path?: string | null;
  /** The folder behind the vault where the browser keeps it: workers can read it, too. */
  readonly browserFolder?: FileSystemDirectoryHandle;
  /** Set by a shell that keeps an account's vault. */
  readonly managed?: boolean;
  /** Puts the vault at the head of the recent list. */
  remember(name?: string): Promise<void>;
  /** True when the folder has no entry of any kind. */
  isEmpty(): Promise<boolean>;
  /** The paths that belong to the vault, sorted by code units. */
  list(): Promise<readonly string[]>;
  /** True when the folder also holds files that `list` leaves out, and so may be more than notes. */
  hasUnlisted(folder: string): Promise<boolean>;
  read(path: string): Promise<Uint8Array | null>;
  write(path: string, bytes: Uint8Array, expected: string | null): Promise<void>;
  remove(path: string, expected: string | null): Promise<void>;
  /** Modification times in ms of those paths that could be examined. */
  stat?(paths: readonly string[]): Promise<ReadonlyMap<string, number>>;
  hashes?(paths: readonly string[]): Promise<ReadonlyMap<string, FileStamp>>;
  /** Tells of changes by others; null when anything may have changed. Resolves to the way to stop. */
  watch?(changed: (paths: readonly string[] | null) => void): Promise<() => void>;
  /** Shows the folder in the system's file manager. */
  reveal?(): Promise<void>;
  /** Moves a folder in one step; fails with FILE_CHANGED when the target is taken. */
  moveDir?(from: string, to: string): Promise<void>;
  /** Removes a folder whose files were moved away one by one, as far as nothing else lies in it. */
  removeEmptyDir?(folder: string): Promise<void>;
}
