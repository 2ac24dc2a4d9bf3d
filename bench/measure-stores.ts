import { join } from 'node:path';

import { emptyDatabase } from '../hosts/site/test-site-visitor';
import { startTestDatabase } from '../tools/test-database.mjs';
import { startAccountSite } from './account-site';
import { edit, makeId, mostEdits, seedWriters } from './site-writers';
import { slowRoad } from './slow-road';

const people = 64;
const filesAtOnce = 100;
const rounds = 9;

/** What the site's databases bear: the file, a server beside the site, and one that is 10 ms away. */
export async function measureStores(): Promise<Map<string, string>> {
  const figures = new Map<string, string>();
  const note = async (name: string, server?: string) => {
    figures.set(name, await measureStore(await emptyDatabase(server)));
  };
  await note('SQLite');
  const server = await startTestDatabase({ isSafe: true });
  if (!server) return figures;
  await note('PostgreSQL', server);
  const { hostname } = new URL(server);
  const road = await slowRoad(join(decodeURIComponent(hostname), '.s.PGSQL.5432'), 5);
  await note('PostgreSQL, 10 ms away', `postgres://postgres@127.0.0.1:${road.port}/postgres`);
  road.close();
  return figures;
}

async function measureStore(server?: string): Promise<string> {
  const { origin, database, close } = await startAccountSite(server);
  try {
    const writers = await seedWriters(database, origin, people);
    const [writer] = writers;
    if (!writer) return '';
    const edits = Math.round(await mostEdits(writers));
    const files = Array.from({ length: filesAtOnce }, makeId);
    const one = await usualCommit({ ...writer, files: [makeId()], revision: 0 });
    const many = await usualCommit({ ...writer, files, revision: 0 });
    return `${edits} edits a second, a commit ${one} ms, of ${filesAtOnce} files ${many} ms`;
  } finally {
    await close();
  }
}

async function usualCommit(writer: Parameters<typeof edit>[0]): Promise<string> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await edit(writer));
  return (times.toSorted((a, b) => a - b)[Math.floor(rounds / 2)] ?? 0).toFixed(1);
}
