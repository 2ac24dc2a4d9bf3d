import { sha256Hex } from '~/base/bytes';
import { contentName } from '~/base/content-name';
import { isFileChanged } from '~/base/error-text';
import { runPool } from '~/base/pool';

import { readVaultBytes, writeVaultBytes } from '../files/files';
import type { VaultSession } from '../session';

const folder = '.vesk/versions/blobs';
const contentPath = (hash: string): string => `${folder}/${contentName(hash)}`;

interface Contents {
  /** Path → the hash of what the file holds, '' where there is none. */
  readonly hashes: ReadonlyMap<string, string>;
  /** Why that could not be done for others. */
  readonly failures: readonly unknown[];
}

/** So many files go in one request: enough to save time, and few enough to tell how far it is. */
const batchSize = 100;
/** Fewer are kept before a shell has begun to. */
const worthShell = 8;

type Tell = (paths: readonly string[]) => void;

/** Keeps for good what files hold now. `onKept` hears of them as they are done. */
export const keepContents = (paths: readonly string[], session: VaultSession, onKept?: Tell) =>
  lookAt(paths, session, (bytes) => storeContent(bytes, session), onKept);

/** Looks what files hold now. A shell that is quick at it keeps that by the way. */
export const hashContents = (paths: readonly string[], session: VaultSession) =>
  lookAt(paths, session, sha256Hex);

async function lookAt(
  paths: readonly string[],
  session: VaultSession,
  takeOnPage: (bytes: Uint8Array) => Promise<string>,
  onDone?: Tell,
): Promise<Contents> {
  const hashes = new Map<string, string>();
  const failures: unknown[] = [];
  const look = async (path: string) => {
    try {
      const bytes = await readVaultBytes(path, session);
      hashes.set(path, bytes ? await takeOnPage(bytes) : '');
    } catch (error) {
      failures.push(error);
    }
  };
  const lookAtBatch = async (batch: readonly string[]) => {
    const kept = await keepInShell(batch, session).catch(() => []);
    for (const [index, path] of batch.entries()) {
      const hash = kept[index];
      if (typeof hash === 'string') hashes.set(path, hash);
    }
    // What the shell could not keep is tried again here, where the reason is told.
    await runPool(
      batch.filter((path) => !hashes.has(path)),
      8,
      look,
    );
    onDone?.(batch);
  };
  const batches = Array.from({ length: Math.ceil(paths.length / batchSize) }, (_, index) =>
    paths.slice(index * batchSize, (index + 1) * batchSize),
  );
  await runPool(batches, session.vault.keepContents ? 4 : 1, lookAtBatch);
  return { hashes, failures };
}

const keepInShell = async (paths: readonly string[], { vault }: VaultSession) =>
  paths.length < worthShell ? [] : ((await vault.keepContents?.(paths, folder)) ?? []);

const mostAttempts = 3;

async function storeContent(bytes: Uint8Array, session: VaultSession): Promise<string> {
  const hash = await sha256Hex(bytes);
  const path = contentPath(hash);
  for (let attempt = 1; ; attempt++) {
    const stored = await readVaultBytes(path, session);
    const found = stored && (await sha256Hex(stored));
    if (found === hash) return hash;
    try {
      // A page that closed while it wrote can have left an empty file, which gives way.
      await writeVaultBytes(path, bytes, found, session);
      return hash;
    } catch (error) {
      if (!isFileChanged(error) || attempt === mostAttempts) throw error;
    }
  }
}

/** The content with this hash, or null when it was never kept whole. */
export async function readBlob(hash: string, session: VaultSession): Promise<Uint8Array | null> {
  const bytes = await readVaultBytes(contentPath(hash), session);
  return bytes && (await sha256Hex(bytes)) === hash ? bytes : null;
}
