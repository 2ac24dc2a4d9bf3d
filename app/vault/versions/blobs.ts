import { sha256Hex } from '~/base/bytes';
import { isFileChanged } from '~/base/error-text';

import { readVaultBytes, writeVaultBytes } from '../files/files';
import type { VaultSession } from '../session';

const blobPath = (hash: string): string => `.vesk/versions/blobs/${hash.slice(0, 2)}/${hash}`;

const mostAttempts = 3;

/** Keeps a content for good and returns its hash. */
export async function storeBlob(bytes: Uint8Array, session: VaultSession): Promise<string> {
  const hash = await sha256Hex(bytes);
  const path = blobPath(hash);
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
  const bytes = await readVaultBytes(blobPath(hash), session);
  return bytes && (await sha256Hex(bytes)) === hash ? bytes : null;
}
