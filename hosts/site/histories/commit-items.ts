import { fieldsOf } from '~/base/fields';
import {
  changesPerPage,
  isSealedId,
  mostCommitContent,
  mostCommitItems,
  mostInlineBytes,
  mostMetadataLength,
  mostSealedBytes,
  sealOverhead,
  type ChangeRow,
  type CommitAnswer,
  type SealedRow,
} from '~/base/sync-protocol';

import { Refusal, type Answer, type VaultCall } from '../site-call';
import type { SiteDatabase } from '../store/site-database';

const isWhole = (value: unknown, least: number): value is number =>
  typeof value === 'number' && Number.isSafeInteger(value) && value >= least;

const isBase64 = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9+/]+={0,2}$/.test(value);

interface Item {
  readonly expected: number;
  readonly row: SealedRow;
}

function itemOf(value: unknown): Item {
  const { expected, row } = fieldsOf(value);
  const { file_id, revision, object_id, bytes, deleted, metadata } = fieldsOf(row);
  const isSized = isWhole(bytes, 0) && bytes <= mostSealedBytes;
  if (
    isWhole(expected, 0) &&
    isSealedId(file_id) &&
    isWhole(revision, 1) &&
    isSized &&
    isBase64(metadata) &&
    metadata.length <= mostMetadataLength
  ) {
    const rest = { file_id, revision, bytes, metadata };
    if (deleted === true && object_id === null && bytes === 0) {
      return { expected, row: { ...rest, object_id, deleted } };
    }
    if (deleted === false && isSealedId(object_id) && bytes >= sealOverhead) {
      return { expected, row: { ...rest, object_id, deleted } };
    }
  }
  throw new Refusal(400, 'INVALID_ITEM', '동기화 항목의 형식이 올바르지 않습니다.');
}

/** Takes the versions whose writers knew the newest one, all in one step, and tells the vault's devices. */
export async function commit({ site, syncId, fields }: VaultCall): Promise<Answer> {
  const { items } = fields;
  if (!Array.isArray(items) || items.length > mostCommitItems) {
    throw new Refusal(400, 'INVALID_ITEMS', '동기화 항목은 한 번에 100개까지입니다.');
  }
  const checked = items.map(itemOf);
  const { answers, rows, before } = await site.db.change(async (change) => {
    // This write is the lock: whoever commits to the same vault waits here.
    const { seq: before } = await change
      .updateTable('vaults')
      .set((eb) => ({ seq: eb.ref('seq') }))
      .where('sync_id', '=', syncId)
      .returning('seq')
      .executeTakeFirstOrThrow();
    const answers: CommitAnswer[] = [];
    const rows: ChangeRow[] = [];
    for (const item of checked) {
      const next = before + rows.length + 1;
      const { answer, isNew } = await take(change, syncId, item, next);
      answers.push(answer);
      if (isNew) rows.push({ ...item.row, change_seq: next });
    }
    if (rows.length > 0) {
      const seq = before + rows.length;
      await change.updateTable('vaults').set({ seq }).where('sync_id', '=', syncId).execute();
    }
    return { answers, rows, before };
  });
  if (rows.length > 0 && site.feed.hasListeners(syncId)) {
    // The commit stands, whether or not anybody can be told of it.
    await withContents(site.db, syncId, rows)
      .then((told) =>
        site.feed.tellVault(syncId, { rows: told, seq: before + rows.length, before }),
      )
      .catch(console.error);
  }
  return { json: answers };
}

async function take(
  db: SiteDatabase,
  syncId: string,
  { expected, row }: Item,
  change_seq: number,
): Promise<{ readonly answer: CommitAnswer; readonly isNew: boolean }> {
  const file = await db
    .selectFrom('files')
    .select(['revision', 'object_id', 'deleted'])
    .where('sync_id', '=', syncId)
    .where('file_id', '=', row.file_id)
    .executeTakeFirst();
  const current = file?.revision ?? 0;
  const refused = { answer: { accepted: false, revision: current }, isNew: false };
  const accepted = { accepted: true, revision: row.revision };
  if (row.revision !== expected + 1) return refused;

  if (current !== expected) {
    // A device whose answer was lost sends the same again.
    const isKnown =
      row.object_id === null
        ? file?.deleted === 1 && current === row.revision
        : await wasCommitted(db, syncId, row.object_id, row);
    return isKnown ? { answer: accepted, isNew: false } : refused;
  }

  const now = Date.now();
  if (row.object_id !== null) {
    const used = await db
      .updateTable('objects')
      .set({ revision: row.revision, used_since: now, unused_since: null })
      .where('sync_id', '=', syncId)
      .where('object_id', '=', row.object_id)
      .where('bytes', '=', row.bytes)
      .returning('upload')
      .executeTakeFirst();
    if (!used) return refused;
  }
  if (file?.object_id && file.object_id !== row.object_id) {
    await db
      .updateTable('objects')
      .set({ unused_since: now })
      .where('sync_id', '=', syncId)
      .where('object_id', '=', file.object_id)
      .where('bytes', 'is not', null)
      .execute();
  }
  const version = { ...row, deleted: row.deleted ? 1 : 0, change_seq };
  await db
    .insertInto('files')
    .values({ ...version, sync_id: syncId })
    .onConflict((conflict) => conflict.columns(['sync_id', 'file_id']).doUpdateSet(version))
    .execute();
  return { answer: accepted, isNew: true };
}

const wasCommitted = async (
  db: SiteDatabase,
  syncId: string,
  objectId: string,
  { revision, bytes }: SealedRow,
) =>
  (await db
    .selectFrom('objects')
    .select('upload')
    .where('sync_id', '=', syncId)
    .where('object_id', '=', objectId)
    .where('revision', '=', revision)
    .where('bytes', '=', bytes)
    .executeTakeFirst()) !== undefined;

/** The newest version of each file that changed after a place in the history. */
export async function changes({ site, syncId, query }: VaultCall): Promise<Answer> {
  const after = Number(query.get('after') ?? 0);
  const limit = Number(query.get('limit') ?? changesPerPage);
  if (!isWhole(after, 0) || !isWhole(limit, 1)) {
    throw new Refusal(400, 'INVALID_PAGE', '동기화 이력의 자리가 올바르지 않습니다.');
  }
  const most = Math.min(limit, changesPerPage);
  const found = await site.db
    .selectFrom('files')
    .select(['file_id', 'revision', 'object_id', 'bytes', 'deleted', 'metadata', 'change_seq'])
    .where('sync_id', '=', syncId)
    .where('change_seq', '>', after)
    .orderBy('change_seq')
    .limit(most)
    .execute();
  const rows = found.map((row) => ({ ...row, deleted: row.deleted === 1 }));
  // Behind a full page come more: with their contents a device would hold its whole vault in memory.
  return { json: rows.length < most ? await withContents(site.db, syncId, rows) : rows };
}

/** Puts small contents into the rows, as far as one answer may carry them. */
async function withContents(
  db: SiteDatabase,
  syncId: string,
  rows: readonly ChangeRow[],
): Promise<readonly ChangeRow[]> {
  const wanted: string[] = [];
  let room = mostCommitContent;
  for (const { object_id, bytes } of rows) {
    const length = 4 * Math.ceil(bytes / 3);
    if (object_id === null || bytes > mostInlineBytes || length > room) continue;
    wanted.push(object_id);
    room -= length;
  }
  if (wanted.length === 0) return rows;
  const found = await db
    .selectFrom('objects')
    .innerJoin('parts', 'parts.upload', 'objects.upload')
    .select(['object_id', 'content'])
    .where('sync_id', '=', syncId)
    .where('object_id', 'in', wanted)
    .where('bytes', 'is not', null)
    .execute();
  const contents = new Map(found.map(({ object_id, content }) => [object_id, content]));
  return rows.map((row) => {
    const content = row.object_id === null ? undefined : contents.get(row.object_id);
    return content ? { ...row, content: Buffer.from(content).toString('base64') } : row;
  });
}

/** The newest place in the vault's history. */
export async function newestSeq(db: SiteDatabase, syncId: string): Promise<number> {
  const vault = await db
    .selectFrom('vaults')
    .select('seq')
    .where('sync_id', '=', syncId)
    .executeTakeFirst();
  return vault?.seq ?? 0;
}
