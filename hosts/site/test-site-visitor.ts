import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, request, type ClientRequest, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';

import pg from 'pg';
import { WebSocket } from 'ws';

import { fieldsOf, textOf, type Fields } from '~/base/fields';
import { feedProtocol } from '~/base/sync-protocol';

import { listen } from './loopback';
import { openApi } from './site-api';
import type { GoogleSettings } from './site-settings';
import { openDatabase } from './store/site-database';

/** An empty part of the database server that the tests run on, if any. */
export async function emptyDatabase(
  server = process.env.VESK_TEST_DATABASE,
): Promise<string | undefined> {
  if (!server) return undefined;
  const name = `test_${randomUUID().replaceAll('-', '')}`;
  const client = new pg.Client(server);
  await client.connect();
  await client.query(`create schema ${name}`);
  await client.end();
  return `${server}?options=-csearch_path%3D${name}`;
}

/** For tests: a site of its own on a free port, and people who visit it. */
export async function openTestSite(
  options: { readonly hasMail?: boolean; readonly google?: GoogleSettings } = {},
) {
  const around = await mkdtemp(join(tmpdir(), 'vesk-site-'));
  const data = join(around, 'data');
  const mails = join(around, 'mails');
  const server = createServer();
  const port = await listen(server, 0, '127.0.0.1');
  const origin = `http://localhost:${port}`;
  const database = await emptyDatabase();
  const mail = options.hasMail ? mails : undefined;
  const api = await openApi({
    address: origin,
    data,
    database,
    mail,
    google: options.google,
    hasProxy: true,
  });
  server.on('request', api.answer).on('upgrade', api.upgrade);
  return {
    data,
    mails,
    openDatabase: () => openDatabase(database ?? join(data, 'site.db')),
    visitor: () => new Visitor(origin),
    async close() {
      server.closeAllConnections();
      server.close();
      await api.close();
      await rm(around, { recursive: true });
    },
  };
}

interface Heard {
  readonly status: number;
  readonly fields: Fields;
  readonly json: unknown;
  readonly bytes: Buffer;
  readonly headers: IncomingMessage['headers'];
}

/** One browser: it keeps its cookie and says where its page comes from. */
export class Visitor {
  cookie = '';
  #asking: ClientRequest | undefined;

  constructor(
    readonly origin: string,
    /** Reaches the site, where that isn't over the network. */
    readonly openLine?: () => Duplex,
  ) {}

  async ask(
    method: string,
    path: string,
    body?: unknown,
    headers: Readonly<Record<string, string>> = {},
  ): Promise<Heard> {
    // `fetch` would choose the host's name itself.
    const { port, host } = new URL(this.origin);
    const asking = request({
      port,
      path,
      method,
      createConnection: this.openLine,
      headers: {
        host,
        cookie: this.cookie,
        ...(method === 'GET' ? {} : { origin: this.origin }),
        ...headers,
      },
    });
    this.#asking = asking;
    asking.end(body instanceof Uint8Array || body === undefined ? body : JSON.stringify(body));
    const answer = await new Promise<IncomingMessage>((resolve, reject) =>
      asking.on('response', resolve).on('error', reject),
    );
    for (const line of answer.headers['set-cookie'] ?? []) {
      const [pair = ''] = line.split(';');
      const name = pair.slice(0, pair.indexOf('=') + 1);
      const others = this.cookie.split('; ').filter((old) => old && !old.startsWith(name));
      this.cookie = [...others, pair].join('; ');
    }
    const bytes = Buffer.concat(await answer.toArray());
    const isJson = answer.headers['content-type'] === 'application/json';
    const json: unknown = isJson ? JSON.parse(bytes.toString()) : undefined;
    const { statusCode: status = 0, headers: heard } = answer;
    return { status, fields: fieldsOf(json), json, bytes, headers: heard };
  }

  /** Breaks off the latest request. */
  hangUp(): void {
    this.#asking?.destroy();
  }

  signUp(email: string, password = 'password'): Promise<Heard> {
    return this.ask('POST', '/api/auth/sign-up/email', { email, password });
  }

  signIn(email: string, password = 'password'): Promise<Heard> {
    return this.ask('POST', '/api/auth/sign-in/email', { email, password });
  }

  /** Resolves to the address of the vault's history. */
  async connect(id: string | null = null): Promise<string> {
    const { fields } = await this.ask('POST', '/api/sync/vaults/connect', { id, name: '볼트' });
    return `/api/sync/v/${textOf(fields.sync_id)}`;
  }

  /** A socket and what it hears. */
  listen(path: string, origin = this.origin) {
    const socket = new WebSocket(`${this.origin.replace('http', 'ws')}${path}`, feedProtocol, {
      headers: { cookie: this.cookie, origin },
    });
    const heard: unknown[] = [];
    socket.on('message', (data: Buffer) => heard.push(JSON.parse(data.toString())));
    /** The status of a refusal, or "open". */
    const outcome = new Promise<number | string>((resolve) => {
      socket.on('open', () => resolve('open'));
      socket.on('error', () => undefined);
      socket.on('unexpected-response', (_request, answer) => {
        resolve(answer.statusCode ?? 0);
        socket.terminate();
      });
    });
    return { socket, heard, outcome };
  }
}
