import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { openTestSite, Visitor } from '../../site/test-site-visitor';
import { openDoor, type Door } from '../door';
import { SiteCookies } from './site-cookies';
import { forwardToSite } from './site-road';
import { WindowTokens } from '../window-tokens';

let folder: string;
let file: string;
let site: Awaited<ReturnType<typeof openTestSite>>;
let door: Door;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-road-'));
  file = join(folder, 'session');
  await writeFile(join(folder, 'index.html'), '<html><head></head></html>');
  site = await openTestSite();
  door = await open(site.visitor().origin);
});

afterEach(async () => {
  await door.close();
  await site.close();
  await rm(folder, { recursive: true });
});

async function open(origin: string): Promise<Door> {
  const tokens = await WindowTokens.open(join(folder, 'key'));
  const road = forwardToSite(origin, await SiteCookies.open(file, origin));
  return openDoor({ folder, port: 0, tokens, road, script: '', bridges: {} });
}

/** The page in the shell's window, which knows the name of the shell's run. */
class Page extends Visitor {
  run = '';

  override ask(method: string, path: string, ...rest: [unknown?, Record<string, string>?]) {
    return super.ask(method, this.#leadOverShell(path), ...rest);
  }

  override listen(path: string, origin?: string) {
    return super.listen(this.#leadOverShell(path), origin);
  }

  #leadOverShell(path: string): string {
    return path.replace('/api/', `/api/${this.run}/`);
  }
}

async function openPage(): Promise<Page> {
  const { origin, search } = new URL(door.address);
  const page = new Page(origin);
  const { bytes } = await page.ask('GET', `/shell.js${search}`);
  [, page.run = ''] = /"run":"(.+?)"/.exec(bytes.toString()) ?? [];
  return page;
}
const userOf = async (page: Visitor) =>
  (await page.ask('GET', '/api/auth/get-session')).fields.user;

test('the page has the account, and the shell the session', async () => {
  const page = await openPage();
  const { fields, headers } = await page.signUp('kim@example.org');
  expect(headers['set-cookie']).toBeUndefined();
  expect(await userOf(page)).toEqual(fields.user);
  const bytes = new Uint8Array(3_000_000).fill(7);
  const vault = await page.connect();
  const object = `${vault}/o/${'a'.repeat(64)}`;
  expect((await page.ask('PUT', object, bytes)).status).toBe(200);
  expect((await page.ask('GET', object)).bytes.equals(bytes)).toBe(true);
  const feed = page.listen(`${vault}/ws`);
  expect(await feed.outcome).toBe('open');
  await vi.waitFor(() => expect(feed.heard).toEqual([{ rows: [], seq: 0, before: 0 }]));

  await door.close();
  await vi.waitFor(() => expect(feed.socket.readyState).toBe(feed.socket.CLOSED));
  expect((await stat(file)).mode & 0o777).toBe(0o600);
  door = await open(site.visitor().origin);
  const next = await openPage();
  expect(await userOf(next)).toEqual(fields.user);
  await next.ask('POST', '/api/auth/sign-out', {});
  expect(await userOf(next)).toBeUndefined();
  await door.close();
  await expect(readFile(file)).rejects.toThrow('ENOENT');
});

test('nobody but the page comes through', async () => {
  const page = await openPage();
  await page.signUp('kim@example.org');
  const vault = await page.connect();
  const stranger = new Visitor(page.origin);
  // A cookie would be everybody's who has the user's browser load a picture from another port.
  expect(page.cookie).toBe('');
  expect((await stranger.ask('GET', '/api/auth/get-session')).status).toBe(401);
  expect(await stranger.listen(`${vault}/ws`).outcome).toBe(403);
  const elsewhere = { origin: 'http://127.0.0.1:1' };
  expect((await page.ask('POST', '/api/auth/sign-out', {}, elsewhere)).status).toBe(403);
  expect(await page.listen(`${vault}/ws`, elsewhere.origin).outcome).toBe(403);
  expect(await userOf(page)).toMatchObject({ email: 'kim@example.org' });
});

test('without a site nobody is signed in, and signing in says why', async () => {
  const other = await openTestSite();
  const { origin } = other.visitor();
  await other.close();
  const page = await openPage();
  await page.signUp('kim@example.org');
  await door.close();
  // The session is for the site that gave it.
  door = await open(origin);
  const next = await openPage();
  expect(await next.ask('GET', '/api/auth/get-session')).toMatchObject({ status: 200, json: null });
  const { status, fields } = await next.signIn('kim@example.org');
  expect(status).toBe(502);
  expect(fields.message).toContain(`Vesk 사이트(${origin})에 연결하지 못했어요.`);
  expect(await next.listen('/api/sync/v/a/ws').outcome).toBe(502);
});
