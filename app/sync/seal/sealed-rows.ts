import { encodeUtf8, fromBase64, sha256Hex, toBase64 } from '~/base/bytes';
import { type Fields, fieldsOf, textOf } from '~/base/fields';
import { mostFileBytes } from '~/base/file-limit';
import {
  isSealedId,
  mostMetadataLength,
  mostSealedBytes,
  type SealedRow,
  sealOverhead,
} from '~/base/sync-protocol';
import { checkVaultPath } from '~/grammar/vault-paths';

import { openSealed, sealBytes } from './sealed-bytes';
import { fileIdOf, objectIdOf, type VaultKeys } from './vault-keys';

/** What a row says of a file, readable only for the vault's devices. */
interface FileMeta {
  readonly path: string;
  /** Of the content; null for a deletion. */
  readonly hash: string | null;
  /** Of the content; 0 for a deletion. */
  readonly bytes: number;
  readonly deleted: boolean;
  /** Of a deletion: where the file went. Older devices neither say nor read that. */
  readonly movedTo?: string;
  /** Of a file that was begun there since, and goes on telling that: the revision of the deletion. */
  readonly movedAt?: number;
}

/** The row that tells the site of a file's new version. */
export async function sealRow(
  keys: VaultKeys,
  { path, hash, bytes, deleted, movedTo, movedAt }: FileMeta,
  revision: number,
): Promise<SealedRow> {
  const row = {
    file_id: await fileIdOf(keys, path),
    revision,
    object_id: hash === null ? null : await objectIdOf(keys, path, hash),
    bytes: deleted ? 0 : bytes + sealOverhead,
    deleted,
  };
  const meta = encodeUtf8(JSON.stringify({ path, hash, bytes, deleted, movedTo, movedAt }));
  const metadata = toBase64(await sealBytes(keys.cipher, meta, rowContext(keys, row)));
  return { ...row, metadata };
}

/** Reads a row from the site, and fails when anything in it isn't as one of the vault's devices wrote it. */
export async function openMetadata(keys: VaultKeys, row: SealedRow): Promise<FileMeta> {
  if (
    !Number.isSafeInteger(row.revision) ||
    row.revision < 1 ||
    typeof row.metadata !== 'string' ||
    row.metadata.length > mostMetadataLength
  ) {
    throw new Error('암호화 이력 형식이 올바르지 않습니다.');
  }
  const opened = await openSealed(keys.cipher, fromBase64(row.metadata), rowContext(keys, row));
  const said = fieldsOf(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(opened)));
  const path = textOf(said.path);
  checkVaultPath(path);
  const meta = await checkedMeta(keys, row, path, said);
  if (!meta) throw new Error('파일 이름과 암호화 내용이 일치하지 않습니다.');
  return meta;
}

/** What was sealed, or null when it doesn't fit the row that it came with. */
async function checkedMeta(
  keys: VaultKeys,
  row: SealedRow,
  path: string,
  { hash, bytes, deleted, movedTo, movedAt }: Fields,
): Promise<FileMeta | null> {
  if (typeof deleted !== 'boolean' || deleted !== row.deleted) return null;
  if (typeof bytes !== 'number' || !Number.isSafeInteger(bytes)) return null;
  if (bytes < 0 || bytes > mostFileBytes) return null;
  if ((await fileIdOf(keys, path)) !== row.file_id) return null;
  if (deleted) {
    const isEmpty = hash === null && bytes === 0 && row.object_id === null && row.bytes === 0;
    const moved = typeof movedTo === 'string' && { movedTo };
    return isEmpty ? { path, hash: null, bytes, deleted, ...moved } : null;
  }
  if (!isSealedId(hash) || row.bytes !== bytes + sealOverhead) return null;
  const moved = typeof movedTo === 'string' && typeof movedAt === 'number' && { movedTo, movedAt };
  return (await objectIdOf(keys, path, hash)) === row.object_id
    ? { path, hash, bytes, deleted, ...moved }
    : null;
}

/** The state of a file at the row's revision. */
export const headOfRow = async (
  keys: VaultKeys,
  row: SealedRow,
): Promise<FileMeta & { readonly revision: number }> => ({
  ...(await openMetadata(keys, row)),
  revision: row.revision,
});

/** Seals a file's content, which must still be the one with this hash. */
export async function sealContent(
  keys: VaultKeys,
  path: string,
  hash: string,
  bytes: Uint8Array,
): Promise<Uint8Array<ArrayBuffer>> {
  if (bytes.length > mostFileBytes || (await sha256Hex(bytes)) !== hash) {
    throw new Error('전송할 파일이 변경되었습니다.');
  }
  return sealBytes(keys.cipher, bytes, await contentContext(keys, path, hash));
}

export async function openContent(
  keys: VaultKeys,
  path: string,
  hash: string,
  sealed: Uint8Array,
): Promise<Uint8Array<ArrayBuffer>> {
  if (sealed.length > mostSealedBytes) throw new Error('암호화 파일이 너무 큽니다.');
  const bytes = await openSealed(keys.cipher, sealed, await contentContext(keys, path, hash));
  if ((await sha256Hex(bytes)) !== hash) throw new Error('파일 무결성 확인에 실패했습니다.');
  return bytes;
}

/** Ties the metadata to its row: when the site changes a field, the row no longer opens. */
const rowContext = (keys: VaultKeys, row: Omit<SealedRow, 'metadata'>): string =>
  JSON.stringify([
    keys.scope,
    'meta',
    row.file_id,
    row.revision,
    row.object_id,
    row.bytes,
    row.deleted,
  ]);

const contentContext = async (keys: VaultKeys, path: string, hash: string): Promise<string> =>
  JSON.stringify([
    keys.scope,
    'content',
    await fileIdOf(keys, path),
    await objectIdOf(keys, path, hash),
  ]);
