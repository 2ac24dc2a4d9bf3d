import { createRequire, isBuiltin } from 'node:module';

import type * as SqliteEngine from '@photostructure/sqlite';
import { Kysely, sql, SqliteDialect, type SqliteDatabase, type SqliteStatement } from 'kysely';

import { createTables, type SiteTables } from './site-tables';

export type SiteDatabase = Kysely<SiteTables>;

const load = createRequire(import.meta.url);

/** Opens the file, made if it is missing, with all tables. `destroy()` closes it. */
export async function openDatabase(place: string): Promise<SiteDatabase> {
  const db: SiteDatabase = new Kysely({
    dialect: new SqliteDialect({ database: openFile(place) }),
  });
  await createTables(db);
  return db;
}

/**
 * Makes a change in one step without waiting for the disk. A power cut may take it back, but never once
 * a later change of the usual kind stands.
 */
export const changeLightly = <Result>(
  db: SiteDatabase,
  work: (change: SiteDatabase) => Promise<Result>,
): Promise<Result> =>
  db.connection().execute(async (connection) => {
    await sql`pragma synchronous = normal`.execute(connection);
    try {
      return await connection.transaction().execute(work);
    } finally {
      await sql`pragma synchronous = full`.execute(connection);
    }
  });

/** Lists of ids make ever new statements. */
const mostStatements = 500;

function openFile(place: string): SqliteDatabase {
  // Older versions of Node have no database of their own; the package has the same interface.
  const engine: typeof SqliteEngine = load(
    isBuiltin('node:sqlite') ? 'node:sqlite' : '@photostructure/sqlite',
  );
  const file = new engine.DatabaseSync(place);
  // A commit that a device was told of must outlive a power cut: the device never sends it again.
  file.exec(`pragma busy_timeout = 10000; pragma journal_mode = wal; pragma synchronous = full;
    pragma foreign_keys = on`);
  const statements = new Map<string, SqliteStatement>();
  return {
    close: () => file.close(),
    get inTransaction() {
      return file.isTransaction;
    },
    prepare(text) {
      const known = statements.get(text);
      if (known) return known;
      if (statements.size >= mostStatements) statements.clear();
      const statement = file.prepare(text);
      const made: SqliteStatement = {
        // Early versions of Node's own can't tell.
        reader: /^\s*select\b|\breturning\b/i.test(text),
        all: (values) => statement.all(...values),
        run: (values) => statement.run(...values),
        iterate: (values) => statement.iterate(...values),
      };
      statements.set(text, made);
      return made;
    },
  };
}
