import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import type { Server } from 'node:http';
import { request } from 'node:http';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { listen, listenHere } from './loopback';
import { createSite } from './server';

let around: string;
let site: Server;
let port: number;

beforeAll(async () => {
  around = await mkdtemp(join(tmpdir(), 'vesk-site-'));
  await mkdir(join(around, 'page/assets'), { recursive: true });
  await writeFile(join(around, 'secret.txt'), 'secret');
  await writeFile(join(around, 'page-notes.txt'), 'secret');
  await writeFile(join(around, 'page/index.html'), '<script>start()</script>');
  await writeFile(join(around, 'page/offline.js'), 'self');
  await writeFile(join(around, 'page/assets/main-1a.js'), 'main');
  site = createSite(join(around, 'page'));
  port = await listen(site, 0, '127.0.0.1');
});

afterAll(async () => {
  site.close();
  await rm(around, { recursive: true });
});

interface Answer {
  readonly status?: number;
  readonly encoding?: string;
  readonly cache?: string;
  readonly type?: string;
  readonly tag?: string;
  readonly location?: string;
  readonly policy?: string | string[];
  readonly body: string;
}

/** Sends the path as it is written: `fetch` would tidy it up first. */
const ask = (path: string, method = 'GET', headers: Record<string, string> = {}) =>
  new Promise<Answer>((resolve, reject) => {
    request({ port, path, method, headers }, (answer) => {
      let body = '';
      answer.setEncoding('utf8').on('data', (part: string) => (body += part));
      answer.on('end', () =>
        resolve({
          status: answer.statusCode,
          encoding: answer.headers['content-encoding'],
          cache: answer.headers['cache-control'],
          type: answer.headers['content-type'],
          tag: answer.headers.etag,
          location: answer.headers.location,
          policy: answer.headers['content-security-policy'],
          body,
        }),
      );
    })
      .on('error', reject)
      .end();
  });

test('pages, files and what is missing', async () => {
  expect(await ask('/workspace/any?x=1')).toMatchObject({ status: 200, cache: 'no-cache' });
  expect((await ask('/ko')).body).toContain('lang="ko"');
  expect(await ask('/zem')).toMatchObject({ status: 302, location: '/workspace' });
  expect(await ask('/assets/main-1a.js')).toMatchObject({
    status: 200,
    type: 'text/javascript; charset=utf-8',
    cache: 'public, max-age=31536000, immutable',
    body: 'main',
  });
  expect(await ask('/offline.js')).toMatchObject({ status: 200, cache: 'no-store' });
  expect(await ask('/assets/main-2b.js')).toMatchObject({ status: 404 });
  expect(await ask('/assets')).toMatchObject({ status: 404 });
});

test.each(['/workspace', '/index.html'])('%s lets only its own scripts run', async (path) => {
  expect((await ask(path)).policy).toMatch(/^script-src 'self' blob: 'sha256-[^' ]+'; object-src/);
});

test('HEAD has no body, writing is refused, a known page is not sent again', async () => {
  const { tag = '' } = await ask('/workspace');
  expect(await ask('/workspace', 'HEAD')).toMatchObject({ status: 200, tag, body: '' });
  expect(await ask('/workspace', 'POST')).toMatchObject({ status: 405 });
  expect(await ask('/workspace', 'GET', { 'if-none-match': tag })).toMatchObject({
    status: 304,
    body: '',
  });
});

test('a browser gets what the build has compressed, if it takes that', async () => {
  const headers = { 'accept-encoding': 'gzip, br' };
  const place = join(around, 'page/assets/main-1a.js');
  await writeFile(`${place}.br`, 'packed');
  expect(await ask('/assets/main-1a.js', 'GET', headers)).toMatchObject({
    encoding: 'br',
    type: 'text/javascript; charset=utf-8',
    body: 'packed',
  });
  expect(await ask('/assets/main-1a.js')).toMatchObject({ encoding: undefined, body: 'main' });
  expect(await ask('/workspace', 'GET', headers)).toMatchObject({ encoding: undefined });
  await utimes(`${place}.br`, 1, 1);
  expect(await ask('/assets/main-1a.js', 'GET', headers)).toMatchObject({ body: 'main' });
});

test('nobody else can take the other address of this computer', async () => {
  const site = createSite(around);
  const taken = await listenHere(site, 0);
  const hasTwo = await fetch(`http://[::1]:${taken}/ko`).then(
    ({ ok }) => ok,
    () => false,
  );
  const addresses = hasTwo ? ['127.0.0.1', '::1'] : ['127.0.0.1'];
  await new Promise((resolve) => site.close(resolve));
  for (const address of addresses) {
    const other = createServer();
    await listen(other, taken, address);
    await expect(listenHere(createSite(around), taken)).rejects.toThrow('EADDRINUSE');
    await new Promise((resolve) => other.close(resolve));
  }
  const free = createSite(around);
  expect(await listenHere(free, taken)).toBe(taken);
  free.close();
});

test.each([
  '/../secret.txt',
  '/assets/../../secret.txt',
  '/..%2fsecret.txt',
  '/%2e%2e/secret.txt',
  '/../page-notes.txt',
  '/..%5csecret.txt',
  '//secret.txt',
])('nothing outside the folder is served: %s', async (path) => {
  expect((await ask(path)).status).toBe(404);
});

test('an unreadable address is refused', async () => {
  expect((await ask('/%zz')).status).toBe(400);
  expect((await ask('/a%00b')).status).toBe(400);
});
