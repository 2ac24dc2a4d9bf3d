import type { PostgresCursor, PostgresPool, PostgresPoolClient, PostgresQueryResult } from 'kysely';
import pg from 'pg';

import { errorText } from '~/base/error-text';

import { DatabaseAway, noteFailure } from './database-away';

/** A server that is gone is an error, not a wait without end. In ms. */
const connectingPatience = 10_000;
const usualPatience = 30_000;
/** Three sites stay below what a server takes when nobody told it more. */
const mostConnections = 30;

/** What a site had locked that is gone is free for the others again. Not every engine knows it, nor needs it. */
const freeLocks = `set idle_in_transaction_session_timeout = ${usualPatience}`;

/** What a server says that stops, has no room or gave the connection up. */
const awayCodes = /^(?:08|53|57P|25P03)/;

/** Connections to the server at this address. What they can't do for now fails as `DatabaseAway`. */
export function openPool(address: string, patience = usualPatience): PostgresPool {
  // Else these numbers are texts.
  pg.types.setTypeParser(pg.types.builtins.INT8, Number);
  const pool = new pg.Pool({
    connectionString: address,
    connectionTimeoutMillis: connectingPatience,
    query_timeout: patience,
    keepAlive: true,
    keepAliveInitialDelayMillis: connectingPatience,
    max: mostConnections,
  });
  const fresh = new WeakSet<object>();
  pool.on('connect', (client) => {
    fresh.add(client);
    // When it breaks while it is in use, whoever waits for its answer hears of it, too.
    client.on('error', () => undefined);
  });
  pool.on('error', (error) => noteFailure(awayFrom(error)));
  return {
    async connect() {
      const client: PostgresPoolClient = await pool.connect().catch(fail);
      const connection = new Connection(client);
      if (fresh.delete(client)) await connection.query(freeLocks, []).catch(() => undefined);
      return connection;
    },
    end: () => pool.end(),
  };
}

const awayFrom = (error: unknown) => new DatabaseAway(errorText(error), { cause: error });

const isAway = (error: unknown): boolean =>
  !(error instanceof pg.DatabaseError) || awayCodes.test(error.code ?? '');

function fail(error: unknown): never {
  throw isAway(error) ? awayFrom(error) : error;
}

/** A connection in use. One that gave no answer serves nobody any more. */
class Connection implements PostgresPoolClient {
  #lost: unknown;

  constructor(readonly client: PostgresPoolClient) {}

  query<Row>(text: string, values: readonly unknown[]): Promise<PostgresQueryResult<Row>>;
  query<Row>(cursor: PostgresCursor<Row>): PostgresCursor<Row>;
  query<Row>(asked: string | PostgresCursor<Row>, values: readonly unknown[] = []) {
    return typeof asked === 'string' ? this.#ask<Row>(asked, values) : this.client.query(asked);
  }

  async #ask<Row>(text: string, values: readonly unknown[]): Promise<PostgresQueryResult<Row>> {
    if (this.#lost) throw this.#lost;
    try {
      return await this.client.query<Row>(text, values);
    } catch (error) {
      if (isAway(error)) this.#lost = awayFrom(error);
      throw this.#lost ?? error;
    }
  }

  release(isBroken?: boolean): void {
    this.client.release(isBroken || this.#lost !== undefined);
  }
}
