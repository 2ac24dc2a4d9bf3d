import { encodeUtf8 } from '~/base/bytes';
import { sealOverhead } from '~/base/sync-protocol';

const formatVersion = 1;
const vectorLength = 12;
const contentStart = 1 + vectorLength;

/** Web Crypto takes no view on shared memory; a copy is a plain one. */
const plainBytes = (bytes: Uint8Array): Uint8Array<ArrayBuffer> =>
  bytes.buffer instanceof ArrayBuffer
    ? new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    : new Uint8Array(bytes);

/**
 * Encrypts the bytes: version, initialisation vector, then what AES-GCM makes of them with its tag.
 * They open only together with the same `context`, which isn't stored.
 */
export async function sealBytes(
  cipher: CryptoKey,
  bytes: Uint8Array,
  context: string,
): Promise<Uint8Array<ArrayBuffer>> {
  const iv = crypto.getRandomValues(new Uint8Array(vectorLength));
  const additionalData = encodeUtf8(context);
  const encrypted = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv, additionalData },
    cipher,
    plainBytes(bytes),
  );
  const sealed = new Uint8Array(bytes.length + sealOverhead);
  sealed[0] = formatVersion;
  sealed.set(iv, 1);
  sealed.set(new Uint8Array(encrypted), contentStart);
  return sealed;
}

/** Fails for another key or context, and when a single bit was changed. */
export async function openSealed(
  cipher: CryptoKey,
  sealed: Uint8Array,
  context: string,
): Promise<Uint8Array<ArrayBuffer>> {
  if (sealed.length < sealOverhead || sealed[0] !== formatVersion) {
    throw new Error('암호화 파일 형식이 올바르지 않습니다.');
  }
  const plain = plainBytes(sealed);
  const iv = plain.subarray(1, contentStart);
  const additionalData = encodeUtf8(context);
  const opened = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv, additionalData },
    cipher,
    plain.subarray(contentStart),
  );
  return new Uint8Array(opened);
}
