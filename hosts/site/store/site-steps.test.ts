import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { sql } from 'kysely';
import { expect, onTestFinished, test } from 'vitest';

import { hashSecret, sessionOf } from '../accounts/site-sessions';
import { emptyDatabase } from '../test-site-visitor';
import { PostgresStore } from './postgres-store';
import { sendObject } from './sealed-objects';
import { openDatabase, type SiteStore } from './site-database';
import { SqliteStore } from './sqlite-store';

/** A database as the first sites made it, whatever the steps say today, with a vault in it. */
async function openFirstDatabase(place: string): Promise<SiteStore> {
  const isFile = !place.startsWith('postgres');
  const db = isFile ? new SqliteStore(place) : new PostgresStore(place);
  const tables = await readFile(join(import.meta.dirname, 'first-tables.sql'), 'utf8');
  const statements = (isFile ? tables : tables.replaceAll(' blob ', ' bytea ')).split(';\n');
  for (const statement of statements) if (statement) await sql.raw(statement).execute(db);
  const bytes = Buffer.from('sealed');
  for (const row of [
    sql`users values ('kim', 'kim@example.org', null, null, 1, 0, 1)`,
    sql`sessions values (${hashSecret('secret')}, 'kim', 1, ${2 ** 50})`,
    sql`vaults values ('history', 'vault', 'kim', '볼트', 1, 'key', ${bytes}, 1)`,
    sql`files values ('history', 'file', 1, 1, 'object', 6, 0, 'bWV0YQ==')`,
    sql`objects values ('upload', 'history', 'object', 6, 1, 1, null)`,
    sql`parts values ('upload', 0, ${bytes})`,
  ]) {
    await sql`insert into ${row}`.execute(db);
  }
  return db;
}

/** All columns, with what each takes. */
async function columnsOf(db: SiteStore, place: string): Promise<readonly string[]> {
  const tables = await db.introspection.getTables();
  return tables
    .filter(({ schema }) => !schema || place.endsWith(schema))
    .flatMap(({ name, columns }) =>
      columns.map((column) => `${name}.${column.name} ${column.dataType} ${column.isNullable}`),
    )
    .toSorted();
}

test('a database of the first step gets all others, keeps its data, and bears a newer machine', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vesk-steps-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const place = (await emptyDatabase()) ?? join(folder, 'first.db');
  const newPlace = (await emptyDatabase()) ?? join(folder, 'new.db');
  const first = await openFirstDatabase(place);
  await first.destroy();

  const fresh = await openDatabase(newPlace);
  for (const round of ['two machines at once', 'beside one of the next version']) {
    const stores = await Promise.all([openDatabase(place), openDatabase(place)]);
    for (const db of stores) {
      expect(await columnsOf(db, place), round).toEqual(await columnsOf(fresh, newPlace));
      const session = await sessionOf(db, 'secret', 'history');
      expect(session).toMatchObject({ email: 'kim@example.org', ownsVault: true });
      expect(await sendObject(db, 'history', 'object')).toMatchObject({ bytes: 6 });
    }
    await stores[0]
      .insertInto('steps')
      .values({ number: 1_000 })
      .onConflict((same) => same.doNothing())
      .execute();
    for (const db of stores) await db.destroy();
  }
  await fresh.destroy();
});
