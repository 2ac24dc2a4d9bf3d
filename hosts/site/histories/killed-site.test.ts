import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { pathToFileURL } from 'node:url';

import { build } from 'vite';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

import { fieldsOf } from '~/base/fields';
import { mulberry32 } from '~/base/seeded-draws';

import { emptyDatabase, Visitor } from '../test-site-visitor';

const root = resolve(import.meta.dirname, '../../..');

/** Below the project, where the built site finds its packages. */
const built = resolve(root, process.env.VESK_BUILD ?? 'build', `killed-site-${process.pid}`);

const program = `
  import { createServer } from 'node:http';
  import { openApi } from '${pathToFileURL(join(built, 'site-api.js')).href}';
  const server = createServer().listen(0, '127.0.0.1', async () => {
    const address = 'http://localhost:' + server.address().port;
    const api = await openApi({ address, data: process.argv[1], database: process.argv[2], hasProxy: false });
    server.on('request', api.answer);
    console.log(address);
  });`;

/** The real site as a process of its own, which tells its address. */
async function startSite(...places: readonly string[]) {
  const site = spawn(process.execPath, ['--input-type=module', '-e', program, ...places], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void site.kill('SIGKILL'));
  const [address]: unknown[] = await once(createInterface(site.stdout), 'line');
  return { site, address: String(address) };
}

beforeAll(async () => {
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: { ssr: 'hosts/site/site-api.ts', outDir: built, copyPublicDir: false },
  });
});

afterAll(() => rm(built, { recursive: true }));

const kills = 20;
const writers = [0, 1, 2, 3];
const filesEach = 3;

const idOf = (...parts: readonly number[]) => parts.join('f').padEnd(64, 'e');
/** The first file's content takes two parts. */
const contentOf = (writer: number, file: number, revision: number) =>
  Buffer.alloc(file === 0 ? 300_000 : 100, `${writer} ${file} ${revision} `);

/** Writes all files of one writer anew, in one commit. */
async function write(visitor: Visitor, history: string, writer: number, revision: number) {
  const items = [];
  for (let file = 0; file < filesEach; file++) {
    const content = contentOf(writer, file, revision);
    const object_id = idOf(writer, file, revision);
    // Small ones come within the commit.
    const isLarge = file === 0;
    if (isLarge) await visitor.ask('PUT', `${history}/o/${object_id}`, content);
    const file_id = idOf(writer, file);
    const row = { file_id, revision, object_id, bytes: content.length, deleted: false };
    items.push({
      expected: revision - 1,
      row: { ...row, metadata: 'bWV0YQ==' },
      content: isLarge ? null : content.toString('base64'),
    });
  }
  const { json } = await visitor.ask('POST', `${history}/commit`, { items });
  expect(json).toEqual(items.map(() => ({ accepted: true, revision })));
}

test('a site killed amid commits keeps every accepted one and none by halves', async () => {
  const data = await mkdtemp(join(tmpdir(), 'vesk-killed-'));
  onTestFinished(() => rm(data, { recursive: true }));
  const database = await emptyDatabase();
  const places = database === undefined ? [data] : [data, database];
  const draw = mulberry32(12);
  const accepted = writers.map(() => 0);
  let cookie = '';
  let history = '';
  // On a busy machine, it takes longer until each writer's first commit is accepted.
  for (let kill = 0; kill <= kills || Math.min(...accepted) === 0; kill++) {
    const { site, address } = await startSite(...places);
    const visitor = new Visitor(address);
    visitor.cookie = cookie;
    if (kill === 0) {
      await visitor.signUp('kim@example.org');
      cookie = visitor.cookie;
      history = await visitor.connect();
    }

    const { json } = await visitor.ask('GET', `${history}/changes?after=0`);
    const rows = (Array.isArray(json) ? json : []).map(fieldsOf);
    let all = 0;
    for (const writer of writers) {
      const revisions = Array.from({ length: filesEach }, (_, file) => {
        const row = rows.find(({ file_id }) => file_id === idOf(writer, file));
        return Number(row?.revision ?? 0);
      });
      const [revision = 0] = revisions;
      expect(revisions).toEqual(revisions.map(() => revision));
      const before = accepted[writer] ?? 0;
      expect([before, before + 1]).toContain(revision);
      all += revision * filesEach;
      for (let file = 0; revision > 0 && file < filesEach; file++) {
        const path = `${history}/o/${idOf(writer, file, revision)}`;
        const { bytes } = await visitor.ask('GET', path);
        expect(bytes.equals(contentOf(writer, file, revision))).toBe(true);
      }
    }
    expect(rows.at(-1)?.change_seq ?? 0).toBe(all);

    let isKilled = false;
    const working = writers.map(async (writer) => {
      // The first one may have been accepted already, with an answer that never came.
      for (let revision = (accepted[writer] ?? 0) + 1; ; revision++) {
        try {
          await write(visitor, history, writer, revision);
        } catch (error) {
          if (isKilled) return;
          throw error;
        }
        accepted[writer] = revision;
      }
    });
    const life = 20 + (150 + 10 * kill) * draw();
    const killing = new Promise((done) => setTimeout(done, life)).then(() => {
      isKilled = true;
      site.kill('SIGKILL');
    });
    await Promise.all([...working, killing, once(site, 'exit')]);
  }
}, 120_000);
