import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { open, readFile, rename } from 'node:fs/promises';

import type { SiteStore } from '../store/site-database';

const keyBytes = 32;
const ivBytes = 12;
const tagBytes = 16;

/** Wraps the vaults' keys, so that a stolen database opens no file. */
export interface KeyFile {
  readonly wrapKey: (key: Uint8Array, syncId: string) => Uint8Array;
  /** Throws when the key was wrapped for another vault or under another file. */
  readonly unwrapKey: (wrapped: Uint8Array, syncId: string) => Uint8Array;
}

const provenText = 'vesk';

/**
 * Reads the key file that belongs to the database, or makes it for a new one. Fails with a sentence for
 * whoever runs the site when it is missing or another one.
 */
export async function openKeyFile(place: string, db: SiteStore): Promise<KeyFile> {
  const proofs = db.selectFrom('key_proofs').select('proof');
  const found = await readFile(place).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (!found && (await proofs.executeTakeFirst())) {
    throw new Error(`The key file ${place} is missing. Without it no vault of this site opens.`);
  }
  if (found && found.length !== keyBytes) {
    const size = `${found.length} bytes, not ${keyBytes}`;
    throw new Error(`The key file ${place} has ${size}. Put a copy of the right one there.`);
  }
  const file = wrapWith(found ?? (await makeKeyFile(place)));
  // Another site may have begun on the same database meanwhile, with a key file of its own.
  await db
    .insertInto('key_proofs')
    .values({ id: 1, proof: file.wrapKey(Buffer.from(provenText), provenText) })
    .onConflict((conflict) => conflict.column('id').doNothing())
    .execute();
  const { proof } = await proofs.executeTakeFirstOrThrow();
  try {
    file.unwrapKey(proof, provenText);
  } catch (error) {
    throw new Error(`The key file ${place} doesn't belong to this site's database.`, {
      cause: error,
    });
  }
  return file;
}

/** Under its name only when it is whole and on the disk: vaults depend on it from now on. */
async function makeKeyFile(place: string): Promise<Uint8Array> {
  const key = randomBytes(keyBytes);
  const file = await open(`${place}.new`, 'w', 0o600);
  try {
    await file.writeFile(key);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(`${place}.new`, place);
  return key;
}

function wrapWith(secret: Uint8Array): KeyFile {
  return {
    wrapKey(key, syncId) {
      const iv = randomBytes(ivBytes);
      const cipher = createCipheriv('aes-256-gcm', secret, iv).setAAD(Buffer.from(syncId));
      return Buffer.concat([iv, cipher.update(key), cipher.final(), cipher.getAuthTag()]);
    },
    unwrapKey(wrapped, syncId) {
      const options = { authTagLength: tagBytes };
      const iv = wrapped.subarray(0, ivBytes);
      const cipher = createDecipheriv('aes-256-gcm', secret, iv, options)
        .setAAD(Buffer.from(syncId))
        .setAuthTag(wrapped.subarray(-tagBytes));
      return Buffer.concat([cipher.update(wrapped.subarray(ivBytes, -tagBytes)), cipher.final()]);
    },
  };
}
