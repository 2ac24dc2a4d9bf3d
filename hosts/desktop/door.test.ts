import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';

import { openDoor, type Door } from './door';
import { packFrame, readFrame } from './frames';

let folder: string;
let door: Door;
let origin: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-page-'));
  await writeFile(join(folder, 'index.html'), '<html><head><script>start()</script></head></html>');
  await writeFile(join(folder, 'main.js'), 'main');
  door = await openDoor({
    folder,
    port: 0,
    bridges: {
      async echo(operation, { bytes, ...input }) {
        if (operation === 'fail') throw new Error('FILE_CHANGED: 글.md');
        return bytes ?? input;
      },
    },
  });
  ({ origin } = new URL(door.address));
});

afterAll(async () => {
  await door.close();
  await rm(folder, { recursive: true });
});

const ask = (address: string, headers: Record<string, string> = {}) =>
  new Promise<{ status?: number; location: string; body: string }>((resolve, reject) => {
    request(address, { headers }, (answer) => {
      let body = '';
      answer.setEncoding('utf8').on('data', (part: string) => (body += part));
      const { location = '' } = answer.headers;
      answer.on('end', () => resolve({ status: answer.statusCode, location, body }));
    })
      .on('error', reject)
      .end();
  });

const tokenOf = (address: string) => new URL(address).searchParams.get('token');
const socketAddress = ({ address } = door) =>
  `${new URL(address).origin.replace('http', 'ws')}/shell?token=${tokenOf(address)}`;

test('the page comes with the bridges before its own scripts', async () => {
  const page = await ask(door.address);
  const script = `/shell.js?token=${tokenOf(door.address)}`;
  expect(page.body).toBe(
    `<html><head><script src="${script}"></script><script>start()</script></head></html>`,
  );
  expect((await ask(origin + script)).body).toContain('veskVault');
  expect((await ask(`${origin}/main.js`)).body).toBe('main');
});

test('a ticket lets in once', async () => {
  const ticket = door.makeTicket();
  const { location } = await ask(ticket);
  expect(origin + location).toBe(door.address);
  expect((await ask(ticket)).status).toBe(403);
});

test.each<[string, (address: URL) => URL | string, Record<string, string>]>([
  ['without the token', ({ origin: own }) => `${own}/workspace`, {}],
  ['with an old token', ({ origin: own }) => `${own}/?token=old`, {}],
  ['for the bridges without it', ({ origin: own }) => `${own}/shell.js`, {}],
  ['under another name', (address) => address, { host: 'elsewhere.example' }],
  ['by a page from elsewhere', (address) => address, { origin: 'https://elsewhere.example' }],
  ['by a link from elsewhere', (address) => address, { 'sec-fetch-site': 'cross-site' }],
  ['from another port', ({ origin: own }) => `${own}/main.js`, { 'sec-fetch-site': 'same-site' }],
])('a request %s is refused', async (_case, address, headers) => {
  expect((await ask(String(address(new URL(door.address))), headers)).status).toBe(403);
});

test.each<[string, () => string, Record<string, string>]>([
  ['without an origin', socketAddress, {}],
  ['from elsewhere', socketAddress, { origin: 'https://elsewhere.example' }],
  ['without the token', () => `${origin.replace('http', 'ws')}/shell`, {}],
])('a connection %s is refused', async (_case, address, headers) => {
  const socket = new WebSocket(address(), { headers });
  const outcome = await new Promise<string>((resolve) => {
    socket.on('open', () => resolve('open'));
    socket.on('error', (error) => resolve(error.message));
  });
  expect(outcome).toContain('403');
});

test('a connected page gets answers, bytes as bytes, and failures', async () => {
  const socket = new WebSocket(socketAddress(), { headers: { origin } });
  await new Promise((resolve) => socket.on('open', resolve));
  const send = async (message: Record<string, unknown>, bytes: Uint8Array | null = null) => {
    const answer = new Promise<Buffer>((resolve) => socket.once('message', resolve));
    socket.send(packFrame({ message: { id: 1, bridge: 'echo', ...message }, bytes }));
    return readFrame(await answer);
  };
  const bytes = Uint8Array.of(0, 255, 10);
  expect(await send({ input: { path: '글.md' } })).toMatchObject({
    message: { id: 1, result: { path: '글.md' } },
    bytes: null,
  });
  expect([...((await send({}, bytes)).bytes ?? [])]).toEqual([...bytes]);
  expect((await send({}, new Uint8Array())).bytes?.length).toBe(0);
  expect((await send({ operation: 'fail' })).message.error).toBe('FILE_CHANGED: 글.md');
  expect((await send({ bridge: 'constructor' })).message.error).toContain('지원하지 않는 요청');
  socket.close();
});

test('pages save what they have before the shell ends', async () => {
  const saved: unknown[] = [];
  const ending = await openDoor({
    folder,
    port: 0,
    bridges: { save: async (_operation, { path }) => saved.push(path) },
  });
  const socket = new WebSocket(socketAddress(ending), {
    headers: { origin: new URL(ending.address).origin },
  });
  await new Promise((resolve) => socket.on('open', resolve));
  const save = (id: number, path: string) =>
    socket.send(packFrame({ message: { id, bridge: 'save', input: { path } }, bytes: null }));
  socket.on('message', (data: Buffer) => {
    const { message } = readFrame(data);
    if (message.ending === true) save(1, '글.md');
    if (message.id === 1) save(2, '일기.md');
  });
  await ending.close();
  expect(saved).toEqual(['글.md', '일기.md']);
});
