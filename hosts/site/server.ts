import { createHash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import {
  createServer,
  type IncomingMessage,
  type RequestListener,
  type Server,
  type ServerResponse,
} from 'node:http';
import { extname, join, resolve, sep } from 'node:path';

import { landingPage, missingPage } from './pages';

const contentTypes = new Map([
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.webmanifest', 'application/manifest+json'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.md', 'text/plain; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.woff2', 'font/woff2'],
  ['.wasm', 'application/wasm'],
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
]);

interface Answer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string | Uint8Array;
}

/**
 * The application's site: the built page from this folder, the landing pages, and honest 404s for the rest.
 * Accounts and sync, where there are any, are answered by `api`.
 */
export function createSite(folder: string, api?: RequestListener): Server {
  return createServer((request, response) => {
    if (api && request.url?.startsWith('/api/')) {
      api(request, response);
      return;
    }
    answer(resolve(folder), request)
      .catch((error: unknown) => {
        console.error(error);
        return text(500, 'The site could not answer.');
      })
      .then((result) => send(request, response, result))
      .catch(console.error);
  });
}

async function answer(folder: string, request: IncomingMessage): Promise<Answer> {
  const path = pathOf(request.url ?? '/');
  if (path === undefined) return text(400, 'This address is not readable.');
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    const refusal = text(405, 'Only reading is possible here.');
    return { ...refusal, headers: { ...refusal.headers, allow: 'GET, HEAD' } };
  }
  const packed = /\bbr\b/.test(request.headers['accept-encoding']?.toString() ?? '');
  if (path === '/' || path === '/workspace' || path.startsWith('/workspace/')) {
    return applicationPage(join(folder, 'index.html'), packed);
  }
  // Notices of finished work lead here.
  if (path === '/zem') return { ...text(302, ''), headers: { location: '/workspace' } };
  const landing = landingPage(path.slice(1));
  if (landing) return page(200, landing);
  return (await file(folder, path, packed)) ?? page(404, missingPage());
}

/** The decoded path without query, or nothing when it is malformed. */
function pathOf(address: string): string | undefined {
  try {
    const path = decodeURIComponent(address.replace(/[?#].*$/s, ''));
    return path.startsWith('/') && !path.includes('\0') ? path : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Pictures that scrolls name don't come by plain http from unusual ports. At "localhost" a browser would send the
 * user's session there, too, and other users of the computer may listen.
 */
const picturePolicy = "img-src 'self' data: blob: https: http://*";

async function applicationPage(place: string, packed: boolean): Promise<Answer> {
  const policy = `${scriptPolicy(await readFile(place, 'utf8'))}; ${picturePolicy}`;
  return content(place, { ...pageHeaders, 'content-security-policy': policy }, packed);
}

/** The file as the build has compressed it, for browsers that take that, else as it is. */
async function content(
  place: string,
  headers: Answer['headers'],
  packed: boolean,
): Promise<Answer> {
  const vary = { ...headers, vary: 'accept-encoding' };
  const copy = `${place}.br`;
  // An older copy belongs to what stood there before.
  if (packed && (await changeTime(copy)) >= (await changeTime(place))) {
    return {
      status: 200,
      headers: { ...vary, 'content-encoding': 'br' },
      body: await readFile(copy),
    };
  }
  return { status: 200, headers: vary, body: await readFile(place) };
}

const changeTime = (place: string): Promise<number> =>
  stat(place).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );

/** Lets only the site's own scripts run: its files, what they make in memory, and those written into the page. */
export function scriptPolicy(html: string): string {
  const scripts = html.matchAll(/<script(?: type="importmap")?>(.*?)<\/script>/gs);
  const inline = Array.from(
    scripts,
    ([, source = '']) => `'sha256-${createHash('sha256').update(source).digest('base64')}'`,
  );
  return [
    `script-src 'self' blob: ${inline.join(' ')}`,
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

async function file(folder: string, path: string, packed: boolean): Promise<Answer | undefined> {
  const place = resolve(folder, `.${path}`);
  if (!place.startsWith(folder + sep) || !(await isFile(place))) return undefined;
  const ending = extname(place).toLowerCase();
  // Under its file's name, too, the page comes with its policy.
  if (ending === '.html') return applicationPage(place, packed);
  const type = contentTypes.get(ending) ?? 'application/octet-stream';
  const headers = { 'content-type': type, 'cache-control': cacheRule(path) };
  return content(place, headers, packed);
}

const isFile = (place: string) =>
  stat(place).then(
    (found) => found.isFile(),
    () => false,
  );

/** Files under /assets/ change their name with their content. A script beside them is the offline worker's. */
function cacheRule(path: string): string {
  if (path.startsWith('/assets/')) return 'public, max-age=31536000, immutable';
  return path.endsWith('.js') ? 'no-store' : 'no-cache';
}

const pageHeaders = { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-cache' };

const page = (status: number, body: string): Answer => ({ status, headers: pageHeaders, body });

const text = (status: number, body: string): Answer => ({
  status,
  headers: { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' },
  body,
});

function send(
  request: IncomingMessage,
  response: ServerResponse,
  { status, headers, body }: Answer,
) {
  const bytes = Buffer.from(body);
  const tag = `"${createHash('sha256').update(bytes).digest('base64url').slice(0, 22)}"`;
  const known = status === 200 && request.headers['if-none-match'] === tag;
  response.writeHead(known ? 304 : status, {
    ...headers,
    ...(known ? {} : { 'content-length': bytes.length }),
    etag: tag,
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'strict-origin-when-cross-origin',
  });
  response.end(known || request.method === 'HEAD' ? undefined : bytes);
}
