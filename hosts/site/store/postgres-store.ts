import { setTimeout as wait } from 'node:timers/promises';

import { Kysely, PostgresDialect } from 'kysely';

import { openPool } from './postgres-pool';
import type { SiteTables } from './site-tables';

const mostTries = 10;

/**
 * What ends a change that met another one: a conflict, a deadlock, or a row or a table that the other one made first.
 * The next try finds what the other one left.
 */
const collisions = new Set(['40001', '40P01', '23505', '42P07']);

/** The site's tables on a database server, for several sites that run side by side. */
export class PostgresStore extends Kysely<SiteTables> {
  /** `patience` is how many ms a statement may take; 0 stands for as long as it needs. */
  constructor(address: string, patience?: number) {
    super({ dialect: new PostgresDialect({ pool: openPool(address, patience) }) });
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
