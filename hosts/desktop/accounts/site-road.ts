import {
  request as askPlainly,
  type ClientRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import { request as askSecurely } from 'node:https';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { refuseSocket } from '../../site/refuse-socket';
import type { SiteCookies } from './site-cookies';

/** The page's way to the site with its accounts. Whoever comes here was let in before. */
export interface SiteRoad {
  readonly answer: (request: IncomingMessage, response: ServerResponse) => void;
  /** For a request that wants to become a socket. */
  readonly upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
  /** Ends the sockets, and completes when the session is saved. */
  readonly close: () => Promise<void>;
}

/** Answers may take long, but the site says something at least every half minute, in ms. */
const silence = 75_000;

/** What the user reads when a site doesn't answer. */
export const unreachable = (site: string): string =>
  `Vesk 사이트(${site})에 연결하지 못했어요. 사이트와 네트워크를 확인하고 다시 시도해 주세요.`;

/** Passes what the page asks under "/api/" on to the site, which knows the user by these cookies. */
export function forwardToSite(site: string, cookies: SiteCookies): SiteRoad {
  const { origin, host, protocol } = new URL(site);
  const sockets = new Set<Duplex>();

  const ask = ({ method, url = '/', headers }: IncomingMessage): ClientRequest => {
    const address = new URL(origin + url);
    const own = { ...headers, host, origin, cookie: cookies.header, referer: undefined };
    const given = Object.entries(own).filter(([, value]) => value !== undefined);
    const options = { method, headers: Object.fromEntries(given), timeout: silence };
    const asked =
      protocol === 'https:' ? askSecurely(address, options) : askPlainly(address, options);
    return asked.on('timeout', () => asked.destroy(new Error(`${origin} fell silent.`)));
  };
  /** The session stays here. */
  const take = ({ 'set-cookie': given, ...headers }: IncomingHttpHeaders): IncomingHttpHeaders => {
    cookies.follow(given);
    return headers;
  };

  return {
    answer(request, response) {
      if (cookies.header === undefined && request.url === '/api/auth/get-session') {
        // Asked at every start, also where there is no site.
        sendJson(response, 200, null);
        return;
      }
      const asked = ask(request);
      asked.on('response', (answer) => {
        response.writeHead(answer.statusCode ?? 502, take(answer.headers));
        // What breaks off here breaks off for the page, too.
        pipeline(answer, response).catch(() => undefined);
      });
      asked.on('error', () => {
        const message = unreachable(origin);
        // The rest of an upload, or the page would wait until it is rid of it.
        request.resume();
        if (response.headersSent) response.destroy();
        else sendJson(response, 502, { code: 'SITE_UNREACHABLE', message, error: message });
      });
      response.on('close', () => response.writableFinished || asked.destroy());
      request.pipe(asked);
    },
    upgrade(request, socket, head) {
      const asked = ask(request);
      sockets.add(socket);
      socket.on('error', () => socket.destroy());
      socket.on('close', () => {
        sockets.delete(socket);
        asked.destroy();
      });
      asked.on('error', () => refuseSocket(socket, 502));
      asked.on('response', (answer) => {
        answer.resume();
        refuseSocket(socket, answer.statusCode ?? 502);
      });
      asked.on('upgrade', (answer, far, farHead) => {
        const lines = Object.entries(take(answer.headers)).map(
          ([name, value]) => `${name}: ${String(value)}`,
        );
        socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('\r\n')}\r\n\r\n`);
        socket.write(farHead);
        far.write(head);
        far.setTimeout(silence, () => far.destroy());
        far.on('error', () => far.destroy());
        // Whichever end goes, the other one follows.
        far.on('close', () => socket.destroy()).pipe(socket);
        socket.on('close', () => far.destroy()).pipe(far);
      });
      asked.end();
    },
    async close() {
      for (const socket of sockets) socket.destroy();
      await cookies.saved();
    },
  };
}

function sendJson(response: ServerResponse, status: number, value: unknown): void {
  response
    .writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' })
    .end(JSON.stringify(value));
}
