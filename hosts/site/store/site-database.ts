import type { Kysely } from 'kysely';

import { errorText } from '~/base/error-text';

import { PostgresStore } from './postgres-store';
import { createTables, type SiteTables } from './site-tables';
import { SqliteStore } from './sqlite-store';

/** Where queries run: the whole database, or one change that is being made in it. */
export type SiteDatabase = Kysely<SiteTables>;

/** The whole database. `destroy()` closes it. */
export interface SiteStore extends SiteDatabase {
  /**
   * Makes a change in one step: all of it or, when `work` fails, nothing. Resolves when the disk has it.
   * `work` may run more than once, and asks nothing but the database that it is given. What it read may
   * have changed unless it wrote to that row before: such a write is the lock in both engines.
   */
  change<Result>(work: (change: SiteDatabase) => Promise<Result>): Promise<Result>;
}

/**
 * Opens the file, made if it is missing, or the server at an address "postgres://…", with all tables. Fails
 * with a sentence for whoever runs the site.
 */
export async function openDatabase(place: string): Promise<SiteStore> {
  if (!/^postgres(ql)?:/.test(place)) {
    const db = new SqliteStore(place);
    await createTables(db, 'blob');
    return db;
  }
  const db = new PostgresStore(place);
  try {
    // Two sites may start on an empty database at once.
    await db.change((change) => createTables(change, 'bytea'));
    return db;
  } catch (error) {
    await db.destroy();
    throw new Error(`The database of VESK_DATABASE can't be used: ${errorText(error)}`, {
      cause: error,
    });
  }
}
