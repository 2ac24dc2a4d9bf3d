import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { WebSocketServer, type WebSocket } from 'ws';

import type { ViewRecord } from '~/base/desktop-door';
import { maxFileBytes } from '~/grammar/vault-files';

import { createSite, scriptPolicy } from '../site/server';
import { packFrame, readFrame } from './frames';
import { isOtherUser } from './other-users';
import { pageScript } from './page-script';

/** A page that is connected to the shell. */
export interface Page {
  /** Sends what the page didn't ask for. */
  tell(message: Readonly<Record<string, unknown>>): void;
  onGone(listener: () => void): void;
}

/** Answers the requests that pages make of one of their bridges. */
export type Bridge = (
  operation: string,
  input: Readonly<Record<string, unknown>>,
  page: Page,
) => Promise<unknown>;

export interface DoorOptions {
  /** The folder of the built page. */
  readonly folder: string;
  readonly port: number;
  readonly bridges: Readonly<Record<string, Bridge>>;
  /** Hears how many pages are connected, whenever that changes. */
  readonly onPages?: (count: number) => void;
}

export interface Door {
  /** The page's address with the token that lets it in. */
  readonly address: string;
  /**
   * Another address of the page, for a single use within a minute: other users of the computer may see
   * it. With a view the page becomes another window than the main one.
   */
  makeTicket(view?: ViewRecord): string;
  /** Lets the pages save, and completes when everything that they asked for is done. */
  close(): Promise<void>;
}

const ticketLife = 60_000;
/** Pages save at once when the shell ends, but one that reads a large vault goes on asking, in ms. */
const savingTime = 3_000;
const pagePath = /^\/(?:workspace(?:\/.*)?)?$/;

/** Serves the page on this computer only, and connects it to the bridges. Fails when the port is taken. */
export async function openDoor({ folder, port, bridges, onPages }: DoorOptions): Promise<Door> {
  const token = randomBytes(24).toString('base64url');
  const tickets = new Map<string, ViewRecord | undefined>();
  const working = new Set<Promise<void>>();
  let asked = 0;
  const site = createSite(folder);
  const sockets = new WebSocketServer({ noServer: true, maxPayload: maxFileBytes + 65_536 });
  let host = '';

  const server = createServer((request, response) => {
    const { pathname, searchParams } = addressOf(request);
    const isPage = pagePath.test(pathname);
    const given = searchParams.get('token') ?? '';
    if (!isFromHere(request, host)) refuse(response, foreign);
    else if (isPage && tickets.has(given)) {
      // Until the browser has used it, a ticket stands in the list of processes, which everybody reads.
      if (isOtherUser(request.socket)) {
        refuse(response, foreign);
        return;
      }
      const view = tickets.get(given);
      tickets.delete(given);
      const query = new URLSearchParams({ token, ...(view && { view: JSON.stringify(view) }) });
      response.writeHead(302, { location: `${pathname}?${query}`, ...careful }).end();
    } else if (!isPage && pathname !== '/shell.js') site.emit('request', request, response);
    else if (given !== token) refuse(response, outdated);
    else if (isPage) void sendPage(response, folder, token);
    else response.writeHead(200, scriptHeaders).end(pageScript(token));
  });

  server.on('upgrade', (request: IncomingMessage, socket, head) => {
    const { pathname, searchParams } = addressOf(request);
    const isWelcome =
      isFromHere(request, host) &&
      request.headers.origin !== undefined &&
      pathname === '/shell' &&
      searchParams.get('token') === token;
    if (!isWelcome) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (connection) => {
      welcome(connection, bridges, working);
      connection.on('message', () => asked++);
      onPages?.(sockets.clients.size);
      connection.on('close', () => onPages?.(sockets.clients.size));
    });
  });

  host = `127.0.0.1:${await listen(server, port)}`;
  return {
    address: `http://${host}/workspace?token=${token}`,
    makeTicket(view) {
      const ticket = randomBytes(24).toString('base64url');
      tickets.set(ticket, view);
      setTimeout(() => tickets.delete(ticket), ticketLife).unref();
      return `http://${host}/workspace?token=${ticket}`;
    },
    async close() {
      for (const connection of sockets.clients) {
        connection.send(packFrame({ message: { ending: true }, bytes: null }));
      }
      const latest = Date.now() + savingTime;
      let seen: number;
      do {
        seen = asked;
        await Promise.all(working);
        // A page may have more to ask after an answer.
        if (sockets.clients.size > 0) await delay(250);
      } while (asked !== seen && Date.now() < latest);
      for (const connection of sockets.clients) connection.terminate();
      await Promise.all(working);
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

const foreign =
  '이 주소로는 Vesk를 열 수 없습니다. Vesk가 켜질 때 알려 준 주소를 그대로 열어 주세요.';
const outdated = '지난번에 켠 Vesk의 창입니다. 이 창을 닫고 Vesk를 다시 열어 주세요.';

function addressOf(request: IncomingMessage): URL {
  try {
    return new URL(`http://vesk${request.url}`);
  } catch {
    return new URL('http://vesk/unreadable');
  }
}

/**
 * Whether the request comes from the shell's own page, or from a user who opened its address. Pages
 * from elsewhere reach this computer too, under names of their own and with their own origin.
 */
function isFromHere({ headers }: IncomingMessage, host: string): boolean {
  const site = headers['sec-fetch-site'] ?? 'none';
  return (
    headers.host === host &&
    (headers.origin ?? `http://${host}`) === `http://${host}` &&
    (site === 'same-origin' || site === 'none')
  );
}

const careful = {
  'cache-control': 'no-store',
  'referrer-policy': 'same-origin',
  'x-content-type-options': 'nosniff',
  'cross-origin-resource-policy': 'same-origin',
};
const scriptHeaders = { 'content-type': 'text/javascript; charset=utf-8', ...careful };

function refuse(response: ServerResponse, reason: string): void {
  response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8', ...careful }).end(reason);
}

/** The built page with the bridges in front of everything else that runs in it. */
async function sendPage(response: ServerResponse, folder: string, token: string): Promise<void> {
  const built = await readFile(join(folder, 'index.html'), 'utf8').catch(() => null);
  if (built === null) {
    response.writeHead(500, { 'content-type': 'text/plain', ...careful });
    response.end('The page is not built.');
    return;
  }
  const html = built.replace(/<head[^>]*>/, `$&<script src="/shell.js?token=${token}"></script>`);
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    // No text of a scroll may reach the user's files.
    'content-security-policy': scriptPolicy(html),
    ...careful,
  });
  response.end(html);
}

const listen = (server: Server, port: number): Promise<number> =>
  new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      const bound = server.address();
      resolve(typeof bound === 'object' && bound ? bound.port : port);
    });
  });

function welcome(
  connection: WebSocket,
  bridges: DoorOptions['bridges'],
  working: Set<Promise<void>>,
): void {
  const send = (message: Readonly<Record<string, unknown>>, bytes: Uint8Array | null = null) =>
    connection.send(packFrame({ message, bytes }), () => undefined);
  const page: Page = {
    tell: (message) => send(message),
    onGone: (listener) => void connection.once('close', listener),
  };

  const answer = async (data: Uint8Array): Promise<void> => {
    const { message, bytes } = readFrame(data);
    const { id, bridge, operation, input } = message;
    try {
      const name = String(bridge);
      const ask = Object.hasOwn(bridges, name) ? bridges[name] : undefined;
      if (!ask) throw new Error('지원하지 않는 요청입니다.');
      const fields = typeof input === 'object' && input !== null ? input : {};
      const result = await ask(String(operation), { ...fields, ...(bytes && { bytes }) }, page);
      if (result instanceof Uint8Array) send({ id }, result);
      else send({ id, result });
    } catch (error) {
      send({ id, error: error instanceof Error ? error.message : String(error) });
    }
  };
  connection.on('error', (error) => console.error(`A page sent nonsense: ${error.message}`));
  connection.on('message', (data) => {
    const frame = Array.isArray(data) ? Buffer.concat(data) : new Uint8Array(data);
    const work = answer(frame)
      .catch(() => connection.terminate())
      .finally(() => working.delete(work));
    working.add(work);
  });
}
