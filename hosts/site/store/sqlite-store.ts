import { createRequire, isBuiltin } from 'node:module';
import { setImmediate as letOthersIn } from 'node:timers/promises';

import type * as SqliteEngine from '@photostructure/sqlite';
import { Kysely, sql, SqliteDialect, type SqliteDatabase, type SqliteStatement } from 'kysely';

import type { SiteTables } from './site-tables';

/** Nobody is answered while changes are made: in ms, how long more are taken into one commit. */
const gathering = 15;
/** Lists of ids make ever new statements. */
const mostStatements = 500;

interface Step {
  /** Makes the change and resolves to what tells its caller how it went. */
  readonly make: (change: Kysely<SiteTables>) => Promise<() => void>;
  readonly fail: (error: unknown) => void;
}

/** The site's tables in a file of their own. */
export class SqliteStore extends Kysely<SiteTables> {
  readonly #waiting: Step[] = [];
  #isCommitting = false;

  constructor(place: string) {
    super({ dialect: new SqliteDialect({ database: openFile(place) }) });
  }

  change<Result>(work: (change: Kysely<SiteTables>) => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      const make: Step['make'] = async (change) => {
        await sql`savepoint step`.execute(change);
        try {
          const result = await work(change);
          return () => resolve(result);
        } catch (error) {
          await sql`rollback to step`.execute(change);
          return () => reject(error);
        } finally {
          await sql`release step`.execute(change);
        }
      };
      this.#waiting.push({ make, fail: reject });
      if (!this.#isCommitting) void this.#commit();
    });
  }

  /** The disk takes as long for a hundred changes as for one, so those that come together share a commit. */
  async #commit(): Promise<void> {
    this.#isCommitting = true;
    while (this.#waiting.length > 0) {
      await letOthersIn();
      const steps: Step[] = [];
      const next = () => {
        const step = this.#waiting.shift();
        if (step) steps.push(step);
        return step;
      };
      let step = next();
      try {
        const outcomes = await this.transaction().execute(async (change) => {
          const made: (() => void)[] = [];
          const end = performance.now() + gathering;
          for (; step; step = performance.now() < end ? next() : undefined) {
            made.push(await step.make(change));
          }
          return made;
        });
        for (const tell of outcomes) tell();
      } catch (error) {
        for (const { fail } of steps) fail(error);
      }
    }
    this.#isCommitting = false;
  }
}

function openFile(place: string): SqliteDatabase {
  // Older versions of Node have no database of their own; the package has the same interface.
  const engine: typeof SqliteEngine = createRequire(import.meta.url)(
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
