import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import { sql } from 'kysely';
import { WebSocket } from 'ws';

import { mostFileBytes } from '~/base/file-limit';
import { runPool } from '~/base/pool';
import { feedProtocol } from '~/base/sync-protocol';

import { Visitor } from '../hosts/site/test-site-visitor';
import { openDatabase } from '../hosts/site/store/site-database';
import { startAccountSite } from './account-site';
import { residentBytes } from './resident-bytes';
import { edit, editBytes, makeId, mostEdits, seedWriters, type Writer } from './site-writers';

const people = 1_500;
const devices = 10_000;
const editsASecond = 500;
const largeStore = 500_000;
const seconds = 10;
const MiB = 1024 * 1024;

const round = (value: number) => Math.round(value).toLocaleString('en');

/** What the site's server bears, as a program of its own with its database on this computer's disk. */
export async function measureSite(): Promise<Map<string, string>> {
  const { origin, pid, database, close } = await startAccountSite();
  const figures = new Map<string, string>();
  const note = (name: string, figure: string) => figures.set(name, figure);
  try {
    const writers = await seedWriters(database, origin, people);
    const before = await residentBytes(pid);
    const sockets = await connectDevices(writers);
    const bytes = ((await residentBytes(pid)) - before) / devices;
    note('memory for each idle device', `${(bytes / 1024).toFixed(1)} KB`);
    const steadily = `${round(editsASecond)} edits a second`;
    note(`${steadily} beside ${round(devices)} devices`, await steadyEdits(writers));
    for (const socket of sockets) socket.terminate();
    note('sign-ins a second', await signIns(origin));
    note('edits a second at most', round(await mostEdits(writers)));
    for (const [name, figure] of await largeFile(writers)) note(name, figure);
    await seedFiles(database);
    note(`${round(largeStore)} files: edits a second at most`, round(await mostEdits(writers)));
    note(`${round(largeStore)} files: ${steadily}`, await steadyEdits(writers));
  } finally {
    await close();
  }
  return figures;
}

/** From ever new addresses: the site lets nobody try so often. */
async function signIns(origin: string): Promise<string> {
  await new Visitor(origin).signUp('bench@example.org');
  const tries = Array.from({ length: 100 }, (_, at) => at);
  const start = performance.now();
  await runPool(tries, 16, async (at) => {
    const { status } = await new Visitor(origin).ask(
      'POST',
      '/api/auth/sign-in/email',
      { email: 'bench@example.org', password: 'password' },
      { 'x-forwarded-for': `10.0.0.${at}` },
    );
    if (status !== 200) throw new Error(`A sign-in was answered with ${status}.`);
  });
  return round((tries.length * 1000) / (performance.now() - start));
}

/** Gives all vaults together many files more. */
async function seedFiles(database: string): Promise<void> {
  const db = await openDatabase(database);
  const hex = (bytes: number) => sql`lower(hex(randomblob(${sql.lit(bytes)})))`;
  await sql`create temp table seeds as
    with recursive numbers (n) as (select 0 union all select n + 1 from numbers where n < ${largeStore - 1})
    select ${hex(16)} upload, sync_id, ${hex(32)} object_id, seq + 1 + n / ${people} change_seq from numbers
    join (select sync_id, seq, row_number() over () - 1 place from vaults) on place = n % ${people}`.execute(
    db,
  );
  await sql`insert into objects (upload, sync_id, object_id, bytes, revision, used_since)
    select upload, sync_id, object_id, ${editBytes}, 1, 0 from seeds`.execute(db);
  await sql`insert into parts select upload, 0, randomblob(${editBytes}) from seeds`.execute(db);
  await sql`insert into files select sync_id, ${hex(32)}, 1, change_seq, object_id, ${editBytes}, 0,
    ${hex(100)} from seeds`.execute(db);
  await sql`update vaults set seq = (select max(change_seq) from files where files.sync_id = vaults.sync_id)`.execute(
    db,
  );
  await db.destroy();
}

/** How long edits take that come at their own pace, whether or not the earlier ones are done. */
async function steadyEdits(writers: readonly Writer[]): Promise<string> {
  const times: number[] = [];
  const running: Promise<void>[] = [];
  const start = performance.now();
  for (let at = 0; at < editsASecond * seconds; at++) {
    const due = start + (at * 1000) / editsASecond;
    const early = due - performance.now();
    if (early > 1) await wait(early);
    const writer = writers[at % writers.length];
    if (writer) running.push(edit(writer).then(() => void times.push(performance.now() - due)));
  }
  await Promise.all(running);
  times.sort((a, b) => a - b);
  const within = (part: number) => round(times[Math.floor(part * (times.length - 1))] ?? 0);
  return `half within ${within(0.5)} ms, 95 % within ${within(0.95)} ms`;
}

async function connectDevices(writers: readonly Writer[]): Promise<readonly WebSocket[]> {
  const sockets: WebSocket[] = [];
  await runPool(
    Array.from({ length: devices }, (_, at) => at),
    32,
    async (at) => {
      const writer = writers[at % writers.length];
      if (!writer) return;
      const { visitor, history } = writer;
      const address = `${visitor.origin.replace('http', 'ws')}${history}/ws`;
      const headers = { cookie: visitor.cookie, origin: visitor.origin };
      const socket = new WebSocket(address, feedProtocol, { headers, perMessageDeflate: false });
      sockets.push(socket);
      await new Promise((resolve, reject) => socket.once('message', resolve).once('error', reject));
    },
  );
  return sockets;
}

/** Somebody else's small question, asked all the time meanwhile, tells of the server's pauses. */
async function largeFile([owner, other]: readonly Writer[]): Promise<Map<string, string>> {
  const figures = new Map<string, string>();
  if (!owner || !other) return figures;
  const path = `${owner.history}/o/${makeId()}`;
  const content = randomBytes(mostFileBytes);
  for (const [name, method, body] of [
    ['64 MiB up', 'PUT', content],
    ['64 MiB down', 'GET', undefined],
  ] as const) {
    let isDone = false;
    let longest = 0;
    const start = performance.now();
    const watching = (async () => {
      while (!isDone) {
        const asked = performance.now();
        await other.visitor.ask('GET', '/api/auth/get-session');
        longest = Math.max(longest, performance.now() - asked);
      }
    })();
    await owner.visitor.ask(method, path, body);
    const time = performance.now() - start;
    isDone = true;
    await watching;
    const speed = round(((content.length / MiB) * 1000) / time);
    figures.set(name, `${speed} MiB/s, longest pause ${round(longest)} ms`);
  }
  return figures;
}
