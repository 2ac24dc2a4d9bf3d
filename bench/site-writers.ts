import { randomBytes, randomUUID } from 'node:crypto';

import { fieldsOf } from '~/base/fields';
import { runPool } from '~/base/pool';

import { startSession } from '../hosts/site/accounts/site-sessions';
import { Visitor } from '../hosts/site/test-site-visitor';
import { openDatabase } from '../hosts/site/store/site-database';

export const editBytes = 6_000;
const seconds = 5;

export const makeId = () => randomBytes(32).toString('hex');

/** Somebody who writes, mostly in one scroll. */
export interface Writer {
  readonly visitor: Visitor;
  readonly history: string;
  readonly files: readonly string[];
  revision: number;
}

/** People with a vault each. Their sessions are written into the database: passwords take their time. */
export async function seedWriters(
  database: string,
  origin: string,
  people: number,
): Promise<readonly Writer[]> {
  const db = await openDatabase(database);
  const sessions = await db.transaction().execute(async (change) => {
    const secrets: string[] = [];
    for (let person = 0; person < people; person++) {
      const user = { id: randomUUID(), email: `${person}@example.org` };
      await change
        .insertInto('users')
        .values({ ...user, verified: 1, gone: 0, created_at: Date.now() })
        .execute();
      secrets.push((await startSession(change, user.id)).secret);
    }
    return secrets;
  });
  await db.destroy();
  const writers: Writer[] = [];
  await runPool(sessions, 16, async (secret) => {
    const visitor = new Visitor(origin);
    visitor.cookie = `vesk_session=${secret}`;
    writers.push({ visitor, history: await visitor.connect(), files: [makeId()], revision: 0 });
  });
  return writers;
}

/** Uploads a new version of each of the writer's scrolls and commits them. Resolves to the ms of the commit. */
export async function edit(writer: Writer): Promise<number> {
  const { visitor, history, files } = writer;
  const expected = writer.revision++;
  const items: unknown[] = [];
  await runPool(files, 8, async (file) => {
    const object = makeId();
    await visitor.ask('PUT', `${history}/o/${object}`, randomBytes(editBytes));
    const row = {
      file_id: file,
      revision: expected + 1,
      object_id: object,
      bytes: editBytes,
      deleted: false,
      metadata: 'A'.repeat(200),
    };
    items.push({ expected, row, content: null });
  });
  const start = performance.now();
  const { json } = await visitor.ask('POST', `${history}/commit`, { items });
  const isTaken = Array.isArray(json) && json.every((answer) => fieldsOf(answer).accepted);
  if (!isTaken) throw new Error('A commit was not accepted.');
  return performance.now() - start;
}

/** As many a second as go through when each writer begins as soon as another one is done. */
export async function mostEdits(writers: readonly Writer[]): Promise<number> {
  const start = performance.now();
  let count = 0;
  await runPool(writers.slice(0, 64), 64, async (writer) => {
    for (; performance.now() - start < seconds * 1000; count++) await edit(writer);
  });
  return (count * 1000) / (performance.now() - start);
}
