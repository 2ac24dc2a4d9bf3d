import { setImmediate as letOthersIn } from 'node:timers/promises';

import { day, hour, minute } from '~/base/durations';

import { noteFailure } from './database-away';
import type { SiteDatabase, SiteStore } from './site-database';

/** Nobody is answered during a deletion, so each takes only so many rows. */
const objectsAtOnce = 50;
const filesAtOnce = 1000;

/**
 * Deletes what nobody needs any more. A content that was replaced serves merges for a week; one that
 * was replaced within a minute, or never committed, for a day: an hour of writing leaves a thousand.
 */
export async function deleteOldRows(db: SiteDatabase, now = Date.now()): Promise<void> {
  await db.deleteFrom('sessions').where('expires_at', '<=', now).execute();
  await db.deleteFrom('tokens').where('expires_at', '<=', now).execute();
  await db.deleteFrom('google_states').where('expires_at', '<=', now).execute();
  await db.deleteFrom('tries').where('until', '<=', now).execute();
  for (;;) {
    // From here on nobody sees them; should the site end now, the next start goes on with them.
    const old = await db
      .updateTable('objects')
      .set({ bytes: null, used_since: null, unused_since: 0 })
      .where('upload', 'in', (those) =>
        those
          .selectFrom('objects')
          .select('upload')
          .where('unused_since', '<', now - day)
          .where(({ eb, or }) =>
            or([
              eb('unused_since', '<', now - 7 * day),
              eb('used_since', 'is', null),
              eb(eb('unused_since', '-', eb.ref('used_since')), '<', minute),
            ]),
          )
          .limit(objectsAtOnce),
      )
      // One that is committed again at this moment stays.
      .where('unused_since', '<', now - day)
      .returning('upload')
      .execute();
    if (old.length === 0) break;
    await deleteObjects(db, old);
  }
  const gone = await db.selectFrom('users').select('id').where('gone', '=', 1).execute();
  for (const { id } of gone) await clearAccount(db, id);
}

/** Takes an account away from everybody at once. `clearAccount` deletes its rows. */
export async function closeAccount(db: SiteStore, userId: string): Promise<void> {
  await db.change(async (change) => {
    // The address and the ids of the folders are free for the next account.
    await change
      .updateTable('users')
      .set({ gone: 1, email: userId, password: null, google: null })
      .where('id', '=', userId)
      .execute();
    await change
      .updateTable('vaults')
      .set((eb) => ({ id: eb.ref('sync_id') }))
      .where('user_id', '=', userId)
      .execute();
    await change.deleteFrom('sessions').where('user_id', '=', userId).execute();
    await change.deleteFrom('tokens').where('user_id', '=', userId).execute();
  });
}

/** Deletes all rows of a closed account, bit by bit. What it doesn't get to is done after the next start. */
export async function clearAccount(db: SiteDatabase, userId: string): Promise<void> {
  for (;;) {
    const some = await db
      .selectFrom('objects')
      .innerJoin('vaults', 'vaults.sync_id', 'objects.sync_id')
      .select('upload')
      .where('user_id', '=', userId)
      .limit(objectsAtOnce)
      .execute();
    if (some.length === 0) break;
    await deleteObjects(db, some);
  }
  const vaults = await db
    .selectFrom('vaults')
    .select('sync_id')
    .where('user_id', '=', userId)
    .execute();
  for (const { sync_id } of vaults) {
    const files = db.selectFrom('files').where('sync_id', '=', sync_id);
    const next = files.select('change_seq').orderBy('change_seq').offset(filesAtOnce).limit(1);
    // The last ones go with the account.
    for (let end = await next.executeTakeFirst(); end; end = await next.executeTakeFirst()) {
      await db
        .deleteFrom('files')
        .where('sync_id', '=', sync_id)
        .where('change_seq', '<', end.change_seq)
        .execute();
      await letOthersIn();
    }
  }
  await db.deleteFrom('users').where('id', '=', userId).execute();
}

async function deleteObjects(
  db: SiteDatabase,
  objects: readonly { readonly upload: string }[],
): Promise<void> {
  const uploads = objects.map(({ upload }) => upload);
  for (let number = 0; ; number++) {
    const { numDeletedRows } = await db
      .deleteFrom('parts')
      .where('upload', 'in', uploads)
      .where('number', '=', number)
      .executeTakeFirstOrThrow();
    if (numDeletedRows === 0n) break;
    await letOthersIn();
  }
  await db.deleteFrom('objects').where('upload', 'in', uploads).execute();
}

/** Does that now and every hour, until the returned function is called. */
export function startDeletingOldRows(db: SiteDatabase): () => Promise<void> {
  let work = Promise.resolve();
  const run = () => {
    work = work.then(() => deleteOldRows(db)).catch(noteFailure);
  };
  run();
  const timer = setInterval(run, hour);
  return () => {
    clearInterval(timer);
    return work;
  };
}
