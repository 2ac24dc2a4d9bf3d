import { sha256Hex } from '~/base/bytes';
import { localGet, localPut } from '~/base/device-database';
import { fieldsOf, isRecord } from '~/base/fields';
import { runPool } from '~/base/pool';
import { oneName } from '~/grammar/vault-paths';
import type { FileStamp } from '~/vault/back-ends/back-end';
import { relistVault } from '~/vault/files/file-list';
import { hashFiles, statFiles } from '~/vault/files/file-times';
import { readVaultBytes } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

import { markHashesStale, takeStaleMarks } from './sync-echo';

/** Not every change is told, so from time to time all files are looked at. */
const period = 120_000;
/** A file may change again within the moment that its time names: only later does the time tell. */
const restTime = 2_000;
const readsAtOnce = 8;

interface KnownFile {
  /** Or why the file can't be read. */
  readonly hash: string | Error;
  /** When it was modified, if a file with this time surely has this hash. */
  readonly time?: number;
}

const recordKey = (vaultKey: string): string => `sync-hash-cache-v3:${vaultKey}`;

const isStamp = (entry: [string, unknown]): entry is [string, FileStamp] =>
  isRecord(entry[1]) && typeof entry[1].m === 'number' && typeof entry[1].h === 'string';

/**
 * The files of one opening of a vault and their content hashes. After the first look only files that were
 * marked as stale are looked at, and now and then all whose times changed.
 */
export class CachedHashes {
  #files = new Set<string>();
  #known: Map<string, KnownFile> | undefined;
  /** Until a look at all files has succeeded, no part of it counts. */
  #isWholeLookDue = true;
  /** By `performance.now()`: the clock may be set meanwhile. */
  #lastWholeLook = 0;

  constructor(readonly session: VaultSession) {}

  /** The paths of the vault's files. */
  async list(): Promise<readonly string[]> {
    const known = (this.#known ??= await this.#remembered());
    // Once the vault was left, the marks are for the one that came after it.
    this.#checkOpen();
    const marks = takeStaleMarks();
    const changed = new Set(marks.paths.map(oneName));
    for (const path of known.keys()) if (changed.has(oneName(path))) known.delete(path);
    const isOld = performance.now() - this.#lastWholeLook >= period;
    const isWholeLook = this.#isWholeLookDue || marks.all || isOld;
    // In case that this one fails: its marks are taken.
    this.#isWholeLookDue = true;
    if (isWholeLook || !(await this.#takeUp(marks.paths))) {
      this.#files = new Set(await relistVault(this.session));
      for (const path of known.keys()) if (!this.#files.has(path)) known.delete(path);
    }
    this.#isWholeLookDue = isWholeLook;
    return [...this.#files];
  }

  /** Each file's hash, null where there is none, and a failure where it can't be read. */
  async hashes(paths: readonly string[]): Promise<ReadonlyMap<string, string | null | Error>> {
    const known = (this.#known ??= await this.#remembered());
    const isWholeLook = this.#isWholeLookDue;
    const start = performance.now();
    const unknown = isWholeLook ? paths : paths.filter((path) => !known.has(path));
    const times = await statFiles(unknown, this.session).catch(() => null);
    const changed = unknown.filter((path) => {
      const time = known.get(path)?.time;
      return time === undefined || time !== times?.get(path);
    });
    const stamps = await hashFiles(changed, this.session).catch(() => null);
    await runPool(changed, readsAtOnce, async (path) => {
      const stamp = stamps?.get(path);
      const hash = stamp?.h ?? (await this.#hashOf(path));
      const time = stamp?.m ?? times?.get(path);
      const isAtRest = time !== undefined && Date.now() - time > restTime;
      if (hash === null) known.delete(path);
      else known.set(path, isAtRest ? { hash, time } : { hash });
    });
    // What failed because the vault was left says nothing about its files.
    this.#checkOpen();
    if (isWholeLook) {
      this.#lastWholeLook = start;
      this.#isWholeLookDue = false;
      if (changed.length > 0) this.#remember(known);
    }
    return new Map(paths.map((path) => [path, known.get(path)?.hash ?? null]));
  }

  /** Compares what is known of a file with what it turned out to hold. */
  async check(path: string, bytes: Uint8Array | null): Promise<void> {
    const hash = this.#known?.get(path)?.hash;
    if (!bytes || (await sha256Hex(bytes)) !== hash) markHashesStale([path]);
  }

  #checkOpen(): void {
    if (!this.session.isOpen) throw new Error('볼트가 열려 있지 않습니다');
  }

  /** Adds new files among these; false where only a new list tells for sure what is there, and how it is called. */
  async #takeUp(paths: readonly string[]): Promise<boolean> {
    if (paths.length === 0) return true;
    const times = await statFiles(paths, this.session).catch(() => null);
    if (!times || paths.some((path) => !times.has(path))) return false;
    const added = paths.filter((path) => !this.#files.has(path));
    const names = new Set(added.map(oneName));
    const isTaken = (path: string) => names.has(oneName(path));
    if (names.size < added.length || (names.size > 0 && [...this.#files].some(isTaken)))
      return false;
    for (const path of added) this.#files.add(path);
    return true;
  }

  async #hashOf(path: string): Promise<string | null | Error> {
    try {
      const bytes = await readVaultBytes(path, this.session);
      return bytes && (await sha256Hex(bytes));
    } catch (error) {
      return error instanceof Error ? error : new Error(String(error));
    }
  }

  async #remembered(): Promise<Map<string, KnownFile>> {
    const saved = await localGet(recordKey(this.session.key)).catch(() => null);
    const stamps = Object.entries(fieldsOf(saved)).filter(isStamp);
    return new Map(stamps.map(([path, { h, m }]) => [path, { hash: h, time: m }]));
  }

  #remember(known: ReadonlyMap<string, KnownFile>): void {
    const stamps = [...known].flatMap(([path, { hash, time }]) =>
      typeof hash === 'string' && time !== undefined ? [[path, { m: time, h: hash }]] : [],
    );
    // What can't be remembered is only read again.
    localPut(recordKey(this.session.key), Object.fromEntries(stamps)).catch(() => undefined);
  }
}
