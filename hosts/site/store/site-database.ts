import { setTimeout as wait } from 'node:timers/promises';

import type { Kysely } from 'kysely';

import { errorText } from '~/base/error-text';

import { DatabaseAway, noteFailure } from './database-away';
import { PostgresStore } from './postgres-store';
import { takeSteps } from './site-steps';
import type { SiteTables } from './site-tables';
import { SqliteStore } from './sqlite-store';

/** In ms, while the server doesn't answer. */
const beforeNextTry = 1_000;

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
 * Opens the file, made if it is missing, or the server at an address "postgres://…", with all tables. Waits for a
 * server that doesn't answer yet. Fails with a sentence for whoever runs the site.
 */
export async function openDatabase(place: string): Promise<SiteStore> {
  if (!/^postgres(ql)?:/.test(place)) {
    const db = new SqliteStore(place);
    await db.change((change) => takeSteps(change, 'blob'));
    return db;
  }
  for (;;) {
    // A new index on a large table takes its time.
    const builder = new PostgresStore(place, 0);
    try {
      await builder.change((change) => takeSteps(change, 'bytea'));
      return new PostgresStore(place);
    } catch (error) {
      if (!(error instanceof DatabaseAway)) {
        const text = `The database of VESK_DATABASE can't be used: ${errorText(error)}`;
        throw new Error(text, { cause: error });
      }
      noteFailure(error);
      await wait(beforeNextTry);
    } finally {
      await builder.destroy();
    }
  }
}
