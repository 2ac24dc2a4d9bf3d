import { createCipheriv, createDecipheriv, createHmac, hkdfSync } from 'node:crypto';

import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';

import { toHex } from '~/base/bytes';
import { mulberry32 } from '~/base/seeded-draws';

import { stopTime } from './storm-weather';

const tagBytes = 16;

type Bytes = Uint8Array<ArrayBuffer>;
interface Sealing {
  readonly iv: Bytes;
  readonly additionalData: Bytes;
}

const joined = (...parts: readonly Uint8Array[]): ArrayBuffer =>
  new Uint8Array(Buffer.concat(parts)).buffer;

/** What the seals need of Web Crypto, without its threads: they are ready in another order each time. */
const sealing = {
  importKey: async (_format: string, key: Bytes) => key.slice(),
  deriveKey: async ({ salt, info }: { readonly salt: Bytes; readonly info: Bytes }, key: Bytes) =>
    new Uint8Array(hkdfSync('sha256', key, salt, info, 32)),
  sign: async (_name: string, key: Bytes, text: Bytes) =>
    joined(createHmac('sha256', key).update(text).digest()),
  async encrypt({ iv, additionalData }: Sealing, key: Bytes, text: Bytes) {
    const cipher = createCipheriv('aes-256-gcm', key, iv).setAAD(additionalData);
    return joined(cipher.update(text), cipher.final(), cipher.getAuthTag());
  },
  async decrypt({ iv, additionalData }: Sealing, key: Bytes, sealed: Bytes) {
    const end = sealed.length - tagBytes;
    const cipher = createDecipheriv('aes-256-gcm', key, iv)
      .setAAD(additionalData)
      .setAuthTag(sealed.subarray(end));
    return joined(cipher.update(sealed.subarray(0, end)), cipher.final());
  },
};

/** Has a seed bring the same time, the same draws and the same course each time. Returns the way back. */
export function repeatChances(seed: number): () => void {
  const resume = stopTime();
  vi.setSystemTime('2027-01-02T10:00+09:00');
  vi.stubGlobal('indexedDB', new IDBFactory());
  const next = mulberry32(seed);
  const random = vi.spyOn(Math, 'random').mockImplementation(next);
  const getRandomValues = (values: Bytes) => {
    for (const at of values.keys()) values[at] = next() * 256;
    return values;
  };
  const randomUUID = () => toHex(getRandomValues(new Uint8Array(16)).buffer);
  Object.assign(crypto, { getRandomValues, randomUUID });
  Object.assign(crypto.subtle, sealing);
  return () => {
    for (const name of Object.keys(sealing)) Reflect.deleteProperty(crypto.subtle, name);
    for (const name of ['getRandomValues', 'randomUUID']) Reflect.deleteProperty(crypto, name);
    random.mockRestore();
    vi.unstubAllGlobals();
    resume();
  };
}
