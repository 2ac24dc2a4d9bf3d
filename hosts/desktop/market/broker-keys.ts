import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { parseEnv } from 'node:util';

import { fieldsOf, textOf } from '~/base/fields';

import type { BrokerKeys } from './broker-requests';
import { keepPrivately } from '../private-file';

/** The keys that were kept in the file, or null. */
export async function readKeys(file: string): Promise<BrokerKeys | null> {
  try {
    return keysIn(JSON.parse(await readFile(file, 'utf8')));
  } catch {
    // The user is asked for them again.
    return null;
  }
}

export const keepKeys = (file: string, { keyId, secret }: BrokerKeys): Promise<void> =>
  keepPrivately(file, JSON.stringify({ keyId, secret }));

export const forgetKeys = (file: string): Promise<void> => rm(file, { force: true });

/** The keys as somebody typed them. Fails with a sentence for the user. */
export function typedKeys(input: unknown): BrokerKeys {
  const keys = keysIn(input);
  if (!keys) throw new Error('키 두 개를 빠짐없이, 받은 그대로 적어 주세요.');
  return keys;
}

/** The keys from the first folder that has them in its ".env". */
export async function findKeys(folders: readonly string[]): Promise<BrokerKeys> {
  for (const folder of folders) {
    const text = await readFile(join(folder, '.env'), 'utf8').catch(() => '');
    const { APCA_API_KEY_ID: keyId, APCA_API_SECRET_KEY: secret } = parseEnv(text);
    const keys = keysIn({ keyId, secret });
    if (keys) return keys;
  }
  throw new Error(
    `.env 파일에서 APCA_API_KEY_ID와 APCA_API_SECRET_KEY를 찾지 못했어요. 찾아본 폴더: ${folders.join(', ')}`,
  );
}

/** Null unless both are there, in letters that a request can carry. */
function keysIn(value: unknown): BrokerKeys | null {
  const { keyId, secret } = fieldsOf(value);
  const keys = { keyId: textOf(keyId).trim(), secret: textOf(secret).trim() };
  return Object.values(keys).every((key) => /^[\x21-\x7e]+$/.test(key)) ? keys : null;
}
