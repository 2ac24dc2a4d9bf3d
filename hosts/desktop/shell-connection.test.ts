import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';

import type { ViewRecord } from '~/base/desktop-door';
import { isUnanswered } from '~/base/no-answer';

import { listen } from '../site/loopback';
import type { Bridge } from './bridge';
import { openDoor, type Door } from './door';
import { packFrame, readFrame } from './frames';
import { installShell } from './page-script';
import { connectShell } from './shell-connection';
import { WindowTokens } from './window-tokens';

// They need a real window.
vi.mock('./outside-links');
vi.mock('./window-place');

let folder: string;
let tokens: WindowTokens;
let door: Door;
let port: number;
const answer = vi.fn<Bridge['answer']>();
const ask = vi.fn<typeof fetch>();
/** The connections that the page has made. */
const connections: WebSocket[] = [];

const start = () =>
  openDoor({
    folder,
    port,
    tokens,
    script: '',
    bridges: { vault: { windows: ['main'], answer }, open: { windows: 'all', answer } },
  });

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-page-'));
  tokens = await WindowTokens.open(join(folder, 'key'));
  port = 0;
  door = await start();
  const { host, origin, port: found } = new URL(door.address);
  port = Number(found);
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('location', { host });
  vi.stubGlobal('fetch', ask.mockRejectedValue(new TypeError('Nobody answers.')));
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string) {
        super(address, { headers: { origin } });
        this.on('error', () => undefined);
        connections.push(this);
      }
    },
  );
});

afterEach(async () => {
  // No page goes on looking for its shell.
  vi.stubGlobal('setTimeout', () => 0);
  await door.close();
  await Promise.all(connections.map(closed));
  vi.unstubAllGlobals();
  globalThis.veskDesktop = undefined;
  globalThis.veskVault = undefined;
  globalThis.veskWindow = undefined;
  connections.length = 0;
  answer.mockReset();
  await rm(folder, { recursive: true });
});

const closed = (socket: WebSocket) =>
  new Promise<void>((resolve) => {
    if (socket.readyState === WebSocket.CLOSED) resolve();
    else socket.once('close', () => resolve());
  });

const factsOf = (view?: ViewRecord) => {
  const window = { ...(view && { view }) };
  return { ...window, token: tokens.make(window), proofKey: tokens.proofKey, run: '' };
};

test('a page gets answers, bytes as bytes, and failures', async () => {
  answer.mockImplementation(async (operation, { bytes, ...input }) => {
    if (operation === 'fail') throw new Error('FILE_CHANGED: 글.md');
    return bytes ?? input;
  });
  const { request } = connectShell(factsOf()).connectBridge('vault');
  expect(await request('read', { path: '글.md' })).toEqual({ path: '글.md' });
  for (const bytes of [Uint8Array.of(0, 255, 10), new Uint8Array()]) {
    expect(await request('write', { bytes })).toEqual(bytes);
  }
  await expect(request('fail')).rejects.toThrow(/^FILE_CHANGED: 글.md$/);
});

test('a window finds only the bridges that are for it', async () => {
  answer.mockResolvedValue('here');
  const shell = connectShell(factsOf({ kind: 'tab' }));
  expect(await shell.connectBridge('open').request('x')).toBe('here');
  for (const name of ['vault', 'constructor']) {
    await expect(shell.connectBridge(name).request('x')).rejects.toThrow('지원하지 않는 요청');
  }
});

test('a window goes on with the next run of the shell, but not with another program', async () => {
  answer.mockImplementation(async (operation) => operation);
  const troubles: (string | null)[] = [];
  const heard = vi.fn();
  installShell(factsOf());
  const vault = globalThis.veskVault;
  vault?.onChange?.(heard);
  globalThis.veskDesktop?.onTrouble?.((reason) => troubles.push(reason));
  await vault?.request('watch', { key: 'a', token: '1' });
  const run = vault?.run?.();

  // It has no answer to the request that is under way, and then it is gone.
  let finish = () => {};
  answer.mockReturnValueOnce(new Promise<void>((resolve) => (finish = resolve)));
  const lost = vault?.request('write', { path: '글.md' }).catch((error: unknown) => error);
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(2));
  connections[0]?.terminate();
  expect(isUnanswered(await lost)).toBe(true);
  finish();
  await door.close();
  const refusal: unknown = await vault?.request('write', {}).catch((error: unknown) => error);
  expect(isUnanswered(refusal)).toBe(false);

  // Another program takes the port, and says what a shell would say.
  const told: unknown[] = [];
  const server = createServer();
  new WebSocketServer({ server }).on('connection', (socket) => {
    socket.on('message', (data: Buffer) => {
      told.push(readFrame(data).message);
      socket.send(packFrame({ message: { proof: 'trust me', run: 'x' }, bytes: null }));
    });
  });
  await listen(server, port, '127.0.0.1');
  ask.mockResolvedValueOnce(new Response());
  await expect(vault?.request('write', { path: '비밀.md' })).rejects.toThrow('창을 닫고');
  expect(told).toEqual([{ question: expect.any(String), hasBytes: false }]);
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));

  answer.mockClear();
  tokens = await WindowTokens.open(join(folder, 'key'));
  door = await start();
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ key: 'a', token: '1', paths: null }));
  expect(answer.mock.calls[0]?.slice(0, 2)).toEqual(['watch', { key: 'a', token: '1' }]);
  expect(vault?.run?.()).not.toBe(run);
  expect(troubles.at(0)).toContain('연결이 끊겼습니다');
  expect(troubles.at(-1)).toBeNull();
});

test('what a page sent before it went is done before anybody hears that it is', async () => {
  const done: string[] = [];
  let finish = () => {};
  answer.mockImplementation(async (operation, { id }, page) => {
    if (operation === 'write') await new Promise<void>((resolve) => (finish = resolve));
    else await page.whenDone(String(id));
    done.push(operation);
  });
  globalThis.veskWindow = 'first';
  const first = connectShell(factsOf()).connectBridge('vault');
  first.request('write').catch(() => undefined);
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  globalThis.veskWindow = 'second';
  const asked = connectShell(factsOf()).connectBridge('vault').request('saves', { id: 'first' });
  await vi.waitFor(() => expect(answer).toHaveBeenCalledTimes(2));
  connections[0]?.terminate();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(done).toEqual([]);
  finish();
  await asked;
  expect(done).toEqual(['write', 'saves']);
});

test('pages save what they have before the shell ends', async () => {
  const saved: unknown[] = [];
  answer.mockImplementation(async (_operation, { path }) => saved.push(path));
  installShell(factsOf());
  await globalThis.veskVault?.request('save', { path: '처음.md' });
  window.addEventListener('pagehide', () => {
    void globalThis.veskVault
      ?.request('save', { path: '글.md' })
      .then(() => globalThis.veskVault?.request('save', { path: '일기.md' }));
  });
  await door.close();
  expect(saved).toEqual(['처음.md', '글.md', '일기.md']);
});
