import { beforeAll, describe, expect, it } from 'vitest';

import { encodeUtf8, fromBase64, sha256Hex, toBase64 } from '~/base/bytes';
import type { SealedRow } from '~/base/sync-protocol';

import { sealBytes } from './sealed-bytes';
import { headOfRow, openContent, openMetadata, sealContent, sealRow } from './sealed-rows';
import { fileIdOf, importVaultKey, objectIdOf, type VaultKeys } from './vault-keys';

const keyId = '0f8fad5b-d9cb-469f-a165-70867728950e';
const keyText = toBase64(new Uint8Array(32).fill(7));
const path = '장보기/우유.md';
const content = encodeUtf8('우유 두 병');
let hash: string;
let keys: VaultKeys;
let otherKeys: VaultKeys;

beforeAll(async () => {
  hash = await sha256Hex(content);
  keys = await importVaultKey('user-1', 'history-1', keyId, keyText);
  otherKeys = await importVaultKey('user-1', 'history-2', keyId, keyText);
});

describe('vault keys', () => {
  it('stay the same in every build, or nothing that was sealed would open', async () => {
    // Made apart from this code, with another library.
    const file = '1944f82912216ef88995b07fee3d5420e5a2ff1e871194653ddd01ced861ff20';
    const object = '3eb2c70c15970bb505e1d0dd47667d0bd9e1b0b6d4b249f7bffc293f4745ffc2';
    const sealed = 'AQEBAQEBAQEBAQEBAblNVJ87y6KWuVYFtFvY2WRA8J1wuz7BZkW3BqtDZg==';
    expect(await fileIdOf(keys, path)).toBe(file);
    expect(await objectIdOf(keys, path, hash)).toBe(object);
    expect(await openContent(keys, path, hash, fromBase64(sealed))).toEqual(content);
    expect(await fileIdOf(otherKeys, path)).not.toBe(file);
  });

  it.each([
    ['a long text', keyId, 'A'.repeat(65), '계정 보관함 키가 올바르지 않습니다.'],
    ['no text', keyId, undefined, '계정 보관함 키가 올바르지 않습니다.'],
    ['a short id', keyId.slice(1), keyText, '계정 보관함 키가 올바르지 않습니다.'],
    ['31 bytes', keyId, toBase64(new Uint8Array(31)), '잘못된 보관함 키입니다.'],
  ])('refuse %s', async (_what, id, text, message) => {
    await expect(importVaultKey('user-1', 'history-1', id, text)).rejects.toThrow(message);
  });
});

describe('contents', () => {
  it.each([content, new Uint8Array()])('come back, sealed anew each time', async (bytes) => {
    const own = await sha256Hex(bytes);
    const sealed = await sealContent(keys, path, own, bytes);
    expect(sealed).toHaveLength(bytes.length + 29);
    expect(await sealContent(keys, path, own, bytes)).not.toEqual(sealed);
    expect(await openContent(keys, path, own, sealed)).toEqual(bytes);
  });

  it('open for their own path and vault only', async () => {
    const sealed = await sealContent(keys, path, hash, content);
    await expect(openContent(keys, 'b.md', hash, sealed)).rejects.toThrow();
    await expect(openContent(otherKeys, path, hash, sealed)).rejects.toThrow();
    const changed = sealed.with(-1, (sealed.at(-1) ?? 0) ^ 1);
    await expect(openContent(keys, path, hash, changed)).rejects.toThrow();
    const cut = openContent(keys, path, hash, sealed.subarray(0, 28));
    await expect(cut).rejects.toThrow('암호화 파일 형식이 올바르지 않습니다.');
  });

  it('must have the hash that was announced', async () => {
    const changed = sealContent(keys, path, hash, encodeUtf8('우유 세 병'));
    await expect(changed).rejects.toThrow('전송할 파일이 변경되었습니다.');
  });
});

describe('rows', () => {
  const deletion = { path, hash: null, bytes: 0, deleted: true };

  it('tell the vault’s devices what they say, and the site nothing', async () => {
    const meta = { path, hash, bytes: content.length, deleted: false };
    const row = await sealRow(keys, meta, 3);
    expect(row).toMatchObject({ revision: 3, bytes: content.length + 29, deleted: false });
    expect(await headOfRow(keys, row)).toEqual({ ...meta, revision: 3 });
    const moved = { ...deletion, movedTo: 'Area/장보기.md' };
    expect(await headOfRow(keys, await sealRow(keys, moved, 4))).toEqual({ ...moved, revision: 4 });
    const next = { ...meta, movedTo: moved.movedTo, movedAt: 4 };
    expect(await headOfRow(keys, await sealRow(keys, next, 5))).toEqual({ ...next, revision: 5 });
    expect(JSON.stringify(row)).not.toContain(hash);
  });

  it.each<[string, Partial<SealedRow>]>([
    ['revision', { revision: 4 }],
    ['size', { bytes: 30 }],
    ['state', { deleted: true }],
    ['content', { object_id: '0'.repeat(64) }],
    ['file', { file_id: '0'.repeat(64) }],
    ['metadata', { metadata: 'A'.repeat(8_193) }],
  ])('don’t open once the site changed their %s', async (_what, change) => {
    const row = await sealRow(keys, { path, hash, bytes: 10, deleted: false }, 3);
    await expect(openMetadata(keys, { ...row, ...change })).rejects.toThrow();
  });

  it.each([
    ['another path', { path: 'b.md' }, {}],
    ['another state', { deleted: false }, {}],
    ['a deletion with a content', {}, { object_id: '0'.repeat(64) }],
    ['a deletion with a size', {}, { bytes: 29 }],
  ])('are refused where a device sealed what can’t be: %s', async (_what, said, written) => {
    const fields = {
      file_id: await fileIdOf(keys, path),
      revision: 1,
      object_id: null,
      bytes: 0,
      deleted: true,
      ...written,
    };
    const meta = encodeUtf8(JSON.stringify({ ...deletion, ...said }));
    const context = JSON.stringify([keys.scope, 'meta', ...Object.values(fields)]);
    const metadata = toBase64(await sealBytes(keys.cipher, meta, context));
    await expect(openMetadata(keys, { ...fields, metadata })).rejects.toThrow(
      '파일 이름과 암호화 내용이 일치하지 않습니다.',
    );
  });
});
