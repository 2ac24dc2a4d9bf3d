import { randomUUID } from 'node:crypto';

import { sql, type Insertable } from 'kysely';

import { mostSealedBytes, sealOverhead } from '~/base/sync-protocol';

import { Refusal } from '../site-call';
import type { SiteDatabase, SiteStore } from './site-database';
import type { SiteTables } from './site-tables';

/** One value of 64 MiB would stop the server for a second; parts let others in between. */
const partBytes = 256 * 1024;

/** Keeps what arrives. An object that is there already stays as it is; half an object is never seen. */
export async function storeObject(
  db: SiteStore,
  syncId: string,
  objectId: string,
  content: AsyncIterable<Uint8Array>,
): Promise<void> {
  const upload = randomUUID();
  const row = { upload, sync_id: syncId, object_id: objectId, unused_since: Date.now() };
  const keep = (at: SiteDatabase, number: number, part: Uint8Array) =>
    at.insertInto('parts').values({ upload, number, content: part }).execute();

  let bytes = 0;
  let number = 0;
  let last: Uint8Array | undefined;
  let isThere = false;
  try {
    for await (const part of inParts(content)) {
      bytes += part.length;
      if (bytes > mostSealedBytes) throw new Refusal(413, 'TOO_LARGE', '파일이 너무 큽니다.');
      if (last && number === 0 && !isThere) {
        isThere = await renew(db, syncId, objectId);
        if (!isThere) await db.insertInto('objects').values(row).execute();
      }
      // Read to its end in any case: else the answer wouldn't reach its sender.
      if (last && !isThere) await keep(db, number++, last);
      last = part;
    }
    if (isThere) return;
    const end = last;
    if (!end || bytes < sealOverhead) {
      throw new Refusal(400, 'INVALID_OBJECT', '암호화 파일 형식이 올바르지 않습니다.');
    }
    await db.change(async (change) => {
      if (number === 0) {
        const inserted = await insertUnlessThere(change, [{ ...row, bytes }]);
        await (inserted.length > 0 ? keep(change, 0, end) : renew(change, syncId, objectId));
      } else if (await renew(change, syncId, objectId)) {
        await forget(change, upload);
      } else {
        await keep(change, number, end);
        await change.updateTable('objects').set({ bytes }).where('upload', '=', upload).execute();
      }
    });
  } catch (error) {
    if (number > 0) await forget(db, upload);
    throw error;
  }
}

/** Resolves to those that weren't there. */
const insertUnlessThere = (
  change: SiteDatabase,
  rows: readonly Insertable<SiteTables['objects']>[],
) =>
  change
    .insertInto('objects')
    .values(rows)
    .onConflict((conflict) =>
      conflict.columns(['sync_id', 'object_id']).where('bytes', 'is not', null).doNothing(),
    )
    .returning(['upload', 'object_id'])
    .execute();

/** A small object that came within a commit. */
export interface WholeContent {
  readonly object_id: string;
  /** Of the file that it is the content of from now on. */
  readonly revision: number;
  readonly content: Uint8Array;
}

/** Keeps what a commit brings, in two statements. Resolves to the sizes of those that weren't there, by their ids. */
export async function storeContents(
  change: SiteDatabase,
  syncId: string,
  brought: readonly WholeContent[],
): Promise<ReadonlyMap<string, number>> {
  if (brought.length === 0) return new Map();
  const uploads = new Map<string, WholeContent>(brought.map((each) => [randomUUID(), each]));
  const now = Date.now();
  const rows = Array.from(uploads, ([upload, { object_id, revision, content }]) => ({
    upload,
    sync_id: syncId,
    object_id,
    revision,
    bytes: content.length,
    used_since: now,
    unused_since: null,
  }));
  const parts: SiteTables['parts'][] = [];
  const sizes = new Map<string, number>();
  for (const { upload, object_id } of await insertUnlessThere(change, rows)) {
    const content = uploads.get(upload)?.content;
    if (!content) continue;
    parts.push({ upload, number: 0, content });
    sizes.set(object_id, content.length);
  }
  if (parts.length > 0) await change.insertInto('parts').values(parts).execute();
  return sizes;
}

/** The object, once its last part is there. */
const findObject = (db: SiteDatabase, syncId: string, objectId: string) =>
  db
    .selectFrom('objects')
    .select(['upload', 'bytes'])
    .where('sync_id', '=', syncId)
    .where('object_id', '=', objectId)
    .where('bytes', 'is not', null)
    .executeTakeFirst();

/** Whoever sends an object again is about to commit it, so its time begins anew. False when it isn't there. */
async function renew(db: SiteDatabase, syncId: string, objectId: string): Promise<boolean> {
  const renewed = await db
    .updateTable('objects')
    .set({
      unused_since: sql`case when unused_since is null then null else cast(${Date.now()} as bigint) end`,
    })
    .where('sync_id', '=', syncId)
    .where('object_id', '=', objectId)
    .where('bytes', 'is not', null)
    .returning('upload')
    .executeTakeFirst();
  return renewed !== undefined;
}

const forget = (db: SiteDatabase, upload: string) =>
  db.deleteFrom('objects').where('upload', '=', upload).execute();

async function* inParts(content: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of content) {
    pieces.push(piece);
    length += piece.length;
    if (length < partBytes) continue;
    const whole = Buffer.concat(pieces);
    let at = 0;
    for (; at + partBytes <= length; at += partBytes) yield whole.subarray(at, at + partBytes);
    pieces = at < length ? [whole.subarray(at)] : [];
    length -= at;
  }
  if (length > 0) yield Buffer.concat(pieces);
}

interface SentObject {
  readonly bytes: number;
  readonly parts: AsyncIterable<Uint8Array>;
}

/** The object's size and its parts, each read when it is asked for; nothing where it isn't there. */
export async function sendObject(
  db: SiteDatabase,
  syncId: string,
  objectId: string,
): Promise<SentObject | undefined> {
  const found = await findObject(db, syncId, objectId);
  if (!found?.bytes) return undefined;
  return { bytes: found.bytes, parts: partsOf(db, found.upload, found.bytes) };
}

async function* partsOf(db: SiteDatabase, upload: string, bytes: number) {
  for (let number = 0; number * partBytes < bytes; number++) {
    const { content } = await db
      .selectFrom('parts')
      .select('content')
      .where('upload', '=', upload)
      .where('number', '=', number)
      .executeTakeFirstOrThrow();
    yield content;
  }
}
