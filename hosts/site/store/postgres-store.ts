import { setTimeout as wait } from 'node:timers/promises';

import { Kysely, PostgresDialect } from 'kysely';
import pg from 'pg';

import { errorText } from '~/base/error-text';

import type { SiteTables } from './site-tables';

const mostTries = 10;
/** A server that is gone is an error, not a wait without end. In ms. */
const patience = 10_000;
/** Three sites stay below what a server takes when nobody told it more. */
const mostConnections = 30;

/**
 * What ends a change that met another one: a conflict, a deadlock, or a row that the other one made first.
 * The next try finds what the other one left.
 */
const collisions = new Set(['40001', '40P01', '23505']);

/** The site's tables on a database server, for several sites that run side by side. */
export class PostgresStore extends Kysely<SiteTables> {
  constructor(address: string) {
    // Else these numbers are texts.
    pg.types.setTypeParser(pg.types.builtins.INT8, Number);
    const pool = new pg.Pool({
      connectionString: address,
      connectionTimeoutMillis: patience,
      max: mostConnections,
    });
    // A connection that breaks while nobody uses it. The next query opens another one.
    pool.on('error', (error) => console.error(errorText(error)));
    super({ dialect: new PostgresDialect({ pool }) });
  }

  async change<Result>(work: (change: Kysely<SiteTables>) => Promise<Result>): Promise<Result> {
    for (let tries = 1; ; tries++) {
      try {
        return await this.transaction().execute(work);
      } catch (error) {
        const { code = '' }: { readonly code?: string } = Object(error);
        if (tries === mostTries || !collisions.has(code)) throw error;
        // Not at the same moment as the others.
        await wait(Math.random() * 2 ** tries);
      }
    }
  }
}
