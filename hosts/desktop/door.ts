import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';

import { WebSocketServer } from 'ws';

import type { ViewRecord } from '~/base/desktop-door';
import { minute } from '~/base/durations';
import { mostFileBytes } from '~/base/file-limit';

import { listenHere } from '../site/loopback';
import { refuseSocket } from '../site/refuse-socket';
import { createSite, scriptPolicy } from '../site/server';
import { isOtherUser } from './other-users';
import { PageConnections, type PageConnectionsOptions } from './page-connections';
import type { SiteRoad } from './accounts/site-road';
import { pathOfWindow } from './window';
import type { ShellWindow, WindowTokens } from './window-tokens';

interface DoorOptions extends Omit<PageConnectionsOptions, 'run'> {
  /** The folder of the built page. */
  readonly folder: string;
  /** The script that brings the bridges into the page. It finds `shellFacts` there. */
  readonly script: string;
  readonly port: number;
  /** Where the page's requests for accounts and sync go, if there are any. */
  readonly road?: SiteRoad;
  /** The user has started the shell again, while this one runs. */
  readonly onSummons?: () => void;
  /** Answers for files that aren't the page's own. False for paths that it doesn't know. */
  readonly sendFile?: (path: string, response: ServerResponse) => boolean;
}

export interface Door {
  /** The main window's address with the token that lets it in. */
  readonly address: string;
  /**
   * The address of a window for a single use within a minute: other users of the computer may see it.
   * Without a view it is a main one.
   */
  makeTicket(view?: ViewRecord): string;
  /** Lets the pages save, and completes when everything that they asked for is done. */
  close(): Promise<void>;
}

const summonsPath = '/summons';
const ticketLife = minute;
const pagePath = /^\/(?:workspace(?:\/.*)?)?$/;

/** Serves the page on this computer only, and connects it to the bridges. Fails when the port is taken. */
export async function openDoor(options: DoorOptions): Promise<Door> {
  const { folder, script, port, tokens, road } = options;
  const tickets = new Map<string, ShellWindow>();
  const run = randomUUID();
  const pages = new PageConnections({ ...options, run });
  const site = createSite(folder);
  const sockets = new WebSocketServer({ noServer: true, maxPayload: mostFileBytes + 65_536 });
  let host = '';
  /**
   * Takes the name of this run out of an address under "/api/". Other users of this computer reach the port, too,
   * but only pages know that name. It is no cookie: browsers send those to every port of the computer.
   */
  const isOwnPage = (request: IncomingMessage): boolean => {
    const { url = '' } = request;
    const way = `/api/${run}/`;
    if (!url.startsWith(way)) return false;
    request.url = `/api/${url.slice(way.length)}`;
    return true;
  };

  const server = createServer((request, response) => {
    const { pathname, searchParams } = addressOf(request);
    const isPage = pagePath.test(pathname);
    const given = searchParams.get('token') ?? '';
    const ticket = isPage ? tickets.get(given) : undefined;
    const isShell = isPage || pathname === '/shell.js';
    // Other users may have seen an address: in the list of processes, or on paper.
    if (!isFromHere(request, host) || (isShell && isOtherUser(request.socket))) {
      refuse(response, foreign);
    } else if (pathname === summonsPath) {
      const isKnown = request.headers.authorization === tokens.summons;
      response.writeHead(isKnown ? 204 : 403, careful).end();
      if (isKnown) options.onSummons?.();
    } else if (ticket) {
      tickets.delete(given);
      const location = `${pathname}?token=${tokens.make(ticket)}`;
      response.writeHead(302, { location, ...careful }).end();
    } else if (road && pathname.startsWith('/api/')) {
      if (isOwnPage(request)) road.answer(request, response);
      else refuseStranger(response);
    } else if (!isShell) {
      if (!options.sendFile?.(pathname, response)) site.emit('request', request, response);
    } else {
      const window = tokens.read(given);
      if (!window) refuse(response, outdated);
      else if (isPage) void sendPage(response, folder, given, window);
      else {
        const facts = JSON.stringify({ ...window, token: given, proofKey: tokens.proofKey, run });
        response.writeHead(200, scriptHeaders);
        response.end(`{const shellFacts=${facts};${script}}`);
      }
    }
  });

  server.on('upgrade', (request: IncomingMessage, socket, head) => {
    const { pathname } = addressOf(request);
    const isFromPage = isFromHere(request, host) && request.headers.origin !== undefined;
    if (isFromPage && pathname === '/shell' && !isOtherUser(request.socket)) {
      sockets.handleUpgrade(request, socket, head, (connection) =>
        pages.welcome(connection, socket, host),
      );
    } else if (road && isFromPage && pathname.startsWith('/api/') && isOwnPage(request)) {
      road.upgrade(request, socket, head);
    } else refuseSocket(socket, 403);
  });

  host = `127.0.0.1:${await listenHere(server, port)}`;
  return {
    address: `http://${host}/workspace?token=${tokens.make({})}`,
    makeTicket(view) {
      const ticket = randomBytes(24).toString('base64url');
      tickets.set(ticket, { ...(view && { view }) });
      setTimeout(() => tickets.delete(ticket), ticketLife).unref();
      return `http://${host}${pathOfWindow(view)}?token=${ticket}`;
    },
    async close() {
      // Nobody new comes in while the others are seen off.
      const closed = new Promise((resolve) => server.close(resolve));
      await pages.close();
      await road?.close();
      for (const stranger of sockets.clients) stranger.terminate();
      server.closeAllConnections();
      await closed;
    },
  };
}

/** Tells the shell that has the port already that the user has started another. False when it is no shell of theirs. */
export async function summonShell(port: number, tokens: WindowTokens): Promise<boolean> {
  const headers = { authorization: tokens.summons };
  const signal = AbortSignal.timeout(5_000);
  const asking = fetch(`http://127.0.0.1:${port}${summonsPath}`, { headers, signal });
  return (await asking.catch(() => undefined))?.status === 204;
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
  // The page's address holds its token, and some day another program may have the port.
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
  'cross-origin-resource-policy': 'same-origin',
};
const scriptHeaders = { 'content-type': 'text/javascript; charset=utf-8', ...careful };

function refuse(response: ServerResponse, reason: string): void {
  response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8', ...careful }).end(reason);
}

/** In the site's own way: a window whose shell was started anew is one for a moment, and shows it. */
function refuseStranger(response: ServerResponse): void {
  const message = '이 창은 아직 Vesk와 이어지지 않았습니다. 잠시 뒤에 다시 시도해 주세요.';
  response.writeHead(401, { 'content-type': 'application/json', ...careful });
  response.end(JSON.stringify({ message, error: message }));
}

/** The browser would print the address at the edge of each page, with its token. */
const bareEdges = "<style>@page{@top-left{content:''}@bottom-left{content:''}}</style>";

/** The built page with the bridges in front of everything else that runs in it. */
async function sendPage(
  response: ServerResponse,
  folder: string,
  token: string,
  { view }: ShellWindow,
): Promise<void> {
  const built = await readFile(join(folder, 'index.html'), 'utf8').catch(() => null);
  if (built === null) {
    response.writeHead(500, { 'content-type': 'text/plain', ...careful });
    response.end('The page is not built.');
    return;
  }
  const scripts = `<script src="/shell.js?token=${token}"></script>${await knownScripts(folder)}`;
  const html = built
    .replace(/<head[^>]*>/, `$&${scripts}${bareEdges}`)
    .replace(/\/favicon\.svg[^"]*/, '/window-icon.svg');
  const policy = scriptPolicy(html);
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    // No text of a scroll may reach the user's files. Characters bring a runtime that is compiled in the page.
    'content-security-policy':
      view?.kind === 'mascot' ? policy.replace("'self'", "$& 'wasm-unsafe-eval'") : policy,
    ...careful,
  });
  response.end(html);
}

/**
 * Names the content of all scripts that the page may load later: by then another program could have the
 * port, and would get the user's texts by a script of its own.
 */
async function knownScripts(folder: string): Promise<string> {
  const names = await readdir(join(folder, 'assets')).catch(() => []);
  const hashes = names
    .filter((name) => name.endsWith('.js'))
    .map(async (name) => {
      const hash = createHash('sha384').update(await readFile(join(folder, 'assets', name)));
      return [`/assets/${name}`, `sha384-${hash.digest('base64')}`] as const;
    });
  const integrity = Object.fromEntries(await Promise.all(hashes));
  return `<script type="importmap">${JSON.stringify({ integrity })}</script>`;
}
