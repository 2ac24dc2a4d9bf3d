import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { sql } from 'kysely';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { emptyDatabase } from '../test-site-visitor';
import { DatabaseAway } from './database-away';
import { PostgresStore } from './postgres-store';
import { openDatabase, type SiteDatabase, type SiteStore } from './site-database';

let folder: string;
let db: SiteStore;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-store-'));
  db = await openDatabase((await emptyDatabase()) ?? join(folder, 'site.db'));
});

afterEach(async () => {
  await db.destroy();
  await rm(folder, { recursive: true });
});

const counted = (at: SiteDatabase) =>
  at.selectFrom('tries').select('count').where('subject', '=', 'a').executeTakeFirstOrThrow();

/** Reads, thinks and writes: two at once would both read the same, were the first write no lock. */
async function countUp(change: SiteDatabase): Promise<number> {
  await change
    .updateTable('tries')
    .set((eb) => ({ until: eb.ref('until') }))
    .where('subject', '=', 'a')
    .execute();
  const count = (await counted(change)).count + 1;
  await change.updateTable('tries').set({ count }).where('subject', '=', 'a').execute();
  return count;
}

test('changes that come at once all count, and one that fails leaves nothing and harms no other', async () => {
  await db
    .insertInto('tries')
    .values({ subject: 'a', count: 0, until: 2 ** 40 })
    .execute();
  const numbers = Array.from({ length: 40 }, (_, at) => at);
  const outcomes = await Promise.allSettled(
    numbers.map((number) =>
      db.change(async (change) => {
        const count = await countUp(change);
        if (number % 4 === 0) throw new Error('on purpose');
        return count;
      }),
    ),
  );
  const counts = outcomes.flatMap((outcome) =>
    outcome.status === 'fulfilled' ? [outcome.value] : [],
  );
  expect(counts.toSorted((a, b) => a - b)).toEqual(numbers.slice(1, 31));
  expect(await db.selectFrom('tries').selectAll().execute()).toEqual([
    { subject: 'a', count: 30, until: 2 ** 40 },
  ]);
});

test('two who make the same row at once end with one', async () => {
  const enter = () =>
    db.change(async (change) => {
      const found = await change.selectFrom('tries').select('count').execute();
      if (found.length > 0) return 'found';
      await change.insertInto('tries').values({ subject: 'a', count: 1, until: 0 }).execute();
      return 'made';
    });
  const outcomes = await Promise.all(Array.from({ length: 5 }, enter));
  expect(outcomes.toSorted()).toEqual(['found', 'found', 'found', 'found', 'made']);
});

test('a closed database refuses instead of waiting', async () => {
  const closed = await openDatabase((await emptyDatabase()) ?? join(folder, 'closed.db'));
  await closed.destroy();
  await expect(closed.change(counted)).rejects.toThrow();
});

test.runIf(process.env.VESK_TEST_DATABASE)(
  'a connection that breaks or stays silent fails those who use it, and nobody after them',
  async () => {
    const store = new PostgresStore((await emptyDatabase()) ?? '', 300);
    const all = (statement: string) =>
      Promise.allSettled(
        Array.from({ length: 40 }, () => store.change((at) => sql.raw(statement).execute(at))),
      );
    for (const trouble of ['pg_terminate_backend(pg_backend_pid())', 'pg_sleep(60)']) {
      const outcomes = await all(`select ${trouble}`);
      for (const outcome of outcomes) {
        expect(outcome).toMatchObject({ status: 'rejected', reason: expect.any(DatabaseAway) });
      }
      expect(await all('select 1')).not.toContainEqual(
        expect.objectContaining({ status: 'rejected' }),
      );
    }
    await store.destroy();
  },
);
