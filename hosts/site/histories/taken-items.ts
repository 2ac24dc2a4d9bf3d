import { sql } from 'kysely';

import type { ChangeRow, CommitAnswer, SealedRow } from '~/base/sync-protocol';

import { storeContents, type WholeContent } from '../store/sealed-objects';
import type { SiteDatabase } from '../store/site-database';

export interface Item {
  /** The revision that its writer knew. */
  readonly expected: number;
  /** The content of that revision; undefined where its writer didn't tell. */
  readonly replaces: string | null | undefined;
  readonly row: SealedRow;
  /** Of the row's size; null where it was uploaded before. */
  readonly content: Uint8Array | null;
}

interface TakenItems {
  readonly answers: readonly CommitAnswer[];
  /** What is new in the vault's history. */
  readonly rows: readonly ChangeRow[];
  /** The newest place in the history before them. */
  readonly before: number;
}

/**
 * Takes the versions whose writers knew the newest one. The database may be far away, so it is asked the same few
 * times however many there are.
 */
export async function takeItems(
  change: SiteDatabase,
  syncId: string,
  items: readonly Item[],
): Promise<TakenItems> {
  const vault = change.updateTable('vaults').where('sync_id', '=', syncId);
  // This write is the lock: whoever commits to the same vault waits here. Mostly all items are taken.
  const { seq } = await vault
    .set((eb) => ({ seq: eb('seq', '+', items.length) }))
    .returning('seq')
    .executeTakeFirstOrThrow();
  const before = seq - items.length;
  const answers: CommitAnswer[] = [];
  const rows: ChangeRow[] = [];
  for (const some of withEachFileOnce(items)) {
    const taken = await takeVersions(change, syncId, some, before + rows.length);
    answers.push(...taken.answers);
    rows.push(...taken.rows);
  }
  if (rows.length < items.length) await vault.set({ seq: before + rows.length }).execute();
  return { answers, rows, before };
}

/** Several versions of one file build on each other. */
function withEachFileOnce(items: readonly Item[]): readonly (readonly Item[])[] {
  const groups: Item[][] = [];
  let files = new Set<string>();
  for (const item of items) {
    const group = files.has(item.row.file_id) ? undefined : groups.at(-1);
    if (group) group.push(item);
    else {
      groups.push([item]);
      files = new Set();
    }
    files.add(item.row.file_id);
  }
  return groups;
}

async function takeVersions(
  change: SiteDatabase,
  syncId: string,
  items: readonly Item[],
  before: number,
): Promise<Omit<TakenItems, 'before'>> {
  const found = await change
    .selectFrom('files')
    .select(['file_id', 'revision', 'object_id', 'deleted'])
    .where('sync_id', '=', syncId)
    .where('file_id', 'in', idsOf(items, 'file_id'))
    .execute();
  const files = new Map(found.map((file) => [file.file_id, file]));
  const newest = ({ row }: Item) => files.get(row.file_id)?.revision ?? 0;
  const inOrder = items.filter(({ expected, row }) => row.revision === expected + 1);
  const isNext = (item: Item) => {
    const known = files.get(item.row.file_id)?.object_id ?? null;
    const isMeant = item.replaces === undefined || item.replaces === known;
    return isMeant && newest(item) === item.expected;
  };
  const next = inOrder.filter(isNext);
  // A device whose answer was lost sends the same again.
  const late = inOrder.filter((item) => !isNext(item));
  const there = await claimObjects(change, syncId, next);
  const brought = next.flatMap((item) =>
    there.has(item.row.object_id ?? '') ? [] : contentOf(item),
  );
  const used = new Map([...there, ...(await storeContents(change, syncId, brought))]);
  const known = await committedObjects(change, syncId, late);

  const isTaken = ({ row }: Item) =>
    row.object_id === null || used.get(row.object_id) === row.bytes;
  const isKnown = ({ row }: Item) => {
    if (row.object_id !== null) return known.has(versionOf(row));
    const file = files.get(row.file_id);
    return file?.deleted === 1 && file.revision === row.revision;
  };
  const taken = new Set(next.filter(isTaken));
  const accepted = new Set([...taken, ...late.filter(isKnown)]);
  const answers = items.map((item) =>
    accepted.has(item)
      ? { accepted: true, revision: item.row.revision }
      : { accepted: false, revision: newest(item) },
  );
  const rows = Array.from(taken, ({ row }, at) => ({ ...row, change_seq: before + at + 1 }));
  if (rows.length > 0) {
    await writeFiles(change, syncId, rows);
    const replaced = rows.map(({ file_id }) => files.get(file_id)?.object_id ?? '');
    await retireObjects(
      change,
      syncId,
      replaced.filter((id) => id !== '' && !used.has(id)),
    );
  }
  return { answers, rows };
}

const contentOf = ({ row: { object_id, revision }, content }: Item): WholeContent[] =>
  object_id === null || content === null ? [] : [{ object_id, revision, content }];

const idsOf = (items: readonly Item[], name: 'file_id' | 'object_id'): string[] =>
  items.flatMap(({ row }) => row[name] ?? []);

type Version = { readonly [name in 'object_id' | 'revision' | 'bytes']: SealedRow[name] | null };

const versionOf = ({ object_id, revision, bytes }: Version) => `${object_id} ${revision} ${bytes}`;

/** Marks the items' contents as those of their files. Resolves to the sizes of those that are there. */
async function claimObjects(
  change: SiteDatabase,
  syncId: string,
  items: readonly Item[],
): Promise<ReadonlyMap<string, number | null>> {
  const wanted = items.flatMap(({ row: { object_id, bytes, revision } }) =>
    object_id === null
      ? []
      : sql`(${object_id}, cast(${bytes} as bigint), cast(${revision} as bigint))`,
  );
  if (wanted.length === 0) return new Map();
  const { rows } = await sql<{ object_id: string; bytes: number }>`
    with wanted (id, size, version) as (values ${sql.join(wanted)})
    update objects set revision = wanted.version, used_since = ${Date.now()}, unused_since = null
    from wanted where sync_id = ${syncId} and object_id = wanted.id and bytes = wanted.size
      and bytes is not null
    returning object_id, bytes`.execute(change);
  return new Map(rows.map(({ object_id, bytes }) => [object_id, bytes]));
}

/** The versions that were committed with these contents. */
async function committedObjects(
  change: SiteDatabase,
  syncId: string,
  items: readonly Item[],
): Promise<ReadonlySet<string>> {
  const ids = idsOf(items, 'object_id');
  if (ids.length === 0) return new Set();
  const found = await change
    .selectFrom('objects')
    .select(['object_id', 'revision', 'bytes'])
    .where('sync_id', '=', syncId)
    .where('object_id', 'in', ids)
    .where('bytes', 'is not', null)
    .execute();
  return new Set(found.map(versionOf));
}

async function writeFiles(
  change: SiteDatabase,
  syncId: string,
  rows: readonly ChangeRow[],
): Promise<void> {
  const versions = rows.map((row) => ({ ...row, sync_id: syncId, deleted: row.deleted ? 1 : 0 }));
  await change
    .insertInto('files')
    .values(versions)
    .onConflict((conflict) =>
      conflict.columns(['sync_id', 'file_id']).doUpdateSet((eb) => ({
        revision: eb.ref('excluded.revision'),
        change_seq: eb.ref('excluded.change_seq'),
        object_id: eb.ref('excluded.object_id'),
        bytes: eb.ref('excluded.bytes'),
        deleted: eb.ref('excluded.deleted'),
        metadata: eb.ref('excluded.metadata'),
      })),
    )
    .execute();
}

/** From now on, contents that were replaced wait to be deleted. */
async function retireObjects(
  change: SiteDatabase,
  syncId: string,
  ids: readonly string[],
): Promise<void> {
  if (ids.length === 0) return;
  await change
    .updateTable('objects')
    .set({ unused_since: Date.now() })
    .where('sync_id', '=', syncId)
    .where('object_id', 'in', ids)
    .where('bytes', 'is not', null)
    .execute();
}
