import { randomUUID } from 'node:crypto';

import { sql } from 'kysely';

import { mostSealedBytes, sealOverhead } from '~/base/sync-protocol';

import { Refusal } from '../site-call';
import type { SiteDatabase, SiteStore } from './site-database';

/** One value of 64 MiB would stop the server for a second; parts let others in between. */
const partBytes = 256 * 1024;

/** Keeps what arrives. An object that is there already stays as it is; half an object is never seen. */
export async function storeObject(
  db: SiteStore,
  syncId: string,
  objectId: string,
  content: AsyncIterable<Uint8Array>,
): Promise<void> {
  const there = await findObject(db, syncId, objectId);
  if (there && (await renew(db, there.upload))) return;

  const upload = randomUUID();
  const begin = (at: SiteDatabase) =>
    at
      .insertInto('objects')
      .values({ upload, sync_id: syncId, object_id: objectId, unused_since: Date.now() })
      .execute();
  const keep = (at: SiteDatabase, number: number, part: Uint8Array) =>
    at.insertInto('parts').values({ upload, number, content: part }).execute();

  let bytes = 0;
  let number = 0;
  let last: Uint8Array | undefined;
  try {
    for await (const part of inParts(content)) {
      bytes += part.length;
      if (bytes > mostSealedBytes) throw new Refusal(413, 'TOO_LARGE', '파일이 너무 큽니다.');
      if (last) {
        if (number === 0) await begin(db);
        await keep(db, number++, last);
      }
      last = part;
    }
    const end = last;
    if (!end || bytes < sealOverhead) {
      throw new Refusal(400, 'INVALID_OBJECT', '암호화 파일 형식이 올바르지 않습니다.');
    }
    await db.change(async (change) => {
      if (await findObject(change, syncId, objectId)) {
        await forget(change, upload);
        return;
      }
      if (number === 0) await begin(change);
      await keep(change, number, end);
      await change.updateTable('objects').set({ bytes }).where('upload', '=', upload).execute();
    });
  } catch (error) {
    if (number > 0) await forget(db, upload);
    throw error;
  }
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

/** Whoever sends an object again is about to commit it, so its time begins anew. False when it was just deleted. */
const renew = (db: SiteStore, upload: string): Promise<boolean> =>
  db.change(async (change) => {
    const renewed = await change
      .updateTable('objects')
      .set({
        unused_since: sql`case when unused_since is null then null else cast(${Date.now()} as bigint) end`,
      })
      .where('upload', '=', upload)
      .where('bytes', 'is not', null)
      .returning('upload')
      .executeTakeFirst();
    return renewed !== undefined;
  });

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

export interface SentObject {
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
