import { encodeUtf8, fromBase64, toHex } from '~/base/bytes';
import { checkVaultPath } from '~/grammar/vault-paths';

// Every device that shares a vault needs the same words: changing one makes all that is sealed unreadable.
const formatTag = 'vesk-vault-seal';
const formatVersion = 1;
const contentLabel = 'vesk-vault-content-seal';
const indexLabel = 'vesk-vault-index';

const keyLength = 32;
const longestKeyText = 64;
const keyIdForm = /^[0-9a-f-]{36}$/i;

/** The working keys of one synced vault. None of them can be read out. */
export interface VaultKeys {
  /** Seals and opens. */
  readonly cipher: CryptoKey;
  /** Makes the names under which the site keeps files, which tell it nothing of their paths. */
  readonly index: CryptoKey;
  /** Ties all that is sealed to this account and vault. */
  readonly scope: string;
}

/** Makes the working keys out of the key that the site hands to a device as base64. */
export async function importVaultKey(
  ownerId: string,
  syncId: string,
  keyId: unknown,
  keyText: unknown,
): Promise<VaultKeys> {
  if (
    typeof keyText !== 'string' ||
    keyText.length > longestKeyText ||
    typeof keyId !== 'string' ||
    !keyIdForm.test(keyId)
  ) {
    throw new Error('계정 보관함 키가 올바르지 않습니다.');
  }
  const key = fromBase64(keyText);
  try {
    return await deriveVaultKeys(key, JSON.stringify([formatTag, formatVersion, ownerId, syncId]));
  } finally {
    key.fill(0);
  }
}

async function deriveVaultKeys(key: Uint8Array<ArrayBuffer>, scope: string): Promise<VaultKeys> {
  if (key.length !== keyLength) throw new Error('잘못된 보관함 키입니다.');
  const base = await crypto.subtle.importKey('raw', key, 'HKDF', false, ['deriveKey']);
  const derive = (label: string, algorithm: AesKeyGenParams | HmacKeyGenParams, uses: KeyUsage[]) =>
    crypto.subtle.deriveKey(
      { name: 'HKDF', hash: 'SHA-256', salt: encodeUtf8(scope), info: encodeUtf8(label) },
      base,
      algorithm,
      false,
      uses,
    );
  const [cipher, index] = await Promise.all([
    derive(contentLabel, { name: 'AES-GCM', length: 256 }, ['encrypt', 'decrypt']),
    derive(indexLabel, { name: 'HMAC', hash: 'SHA-256', length: 256 }, ['sign']),
  ]);
  return { cipher, index, scope };
}

/** The site's name for a path, the same for all its versions. */
export const fileIdOf = (keys: VaultKeys, path: string): Promise<string> =>
  indexId(keys, 'path', path);

/** The site's name for one content of one path. */
export const objectIdOf = (keys: VaultKeys, path: string, hash: string): Promise<string> =>
  indexId(keys, 'object', path, hash);

async function indexId(
  { index, scope }: VaultKeys,
  kind: 'path' | 'object',
  path: string,
  ...more: string[]
): Promise<string> {
  checkVaultPath(path);
  const text = encodeUtf8(JSON.stringify([scope, kind, path, ...more]));
  return toHex(await crypto.subtle.sign('HMAC', index, text));
}
