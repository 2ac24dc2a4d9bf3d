// `npm run listen` plays Flow's moods as they really sound, keeps sounds and pictures in build/listen/ and
// prints how they measure. `npm run listen -- Rain` plays one mood, `-- notes` each instrument alone,
// `-- scores` reads what songs keep and where they begin, and `-- song.wav` measures a file.
import { createWriteStream, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';

import { chromium } from '@playwright/test';
import { createServer } from 'vite';

import { installPackages, root } from './prepare.mjs';
import { prepareTestBrowser } from './test-browser.mjs';
import { findBrowser } from './find-browser.mjs';

const folder = resolve(root, process.env.VESK_BUILD ?? 'build', 'listen');

/** Serves the sources and one empty page, which may put files into the folder. */
async function startServer() {
  const server = await createServer({
    configFile: false,
    root,
    cacheDir: join(folder, '.vite'),
    logLevel: 'warn',
    resolve: { tsconfigPaths: true },
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    appType: 'custom',
  });
  server.middlewares.use('/kept', (request, response, next) => {
    const name = basename(decodeURIComponent(request.url ?? ''));
    pipeline(request, createWriteStream(join(folder, name))).then(() => response.end(), next);
  });
  server.middlewares.use((request, response, next) => {
    if (request.url !== '/') return next();
    response.setHeader('content-type', 'text/html').end('<!doctype html><title>Hearing</title>');
  });
  return server.listen();
}

/**
 * Opens a page that can listen.
 * @param {import('@playwright/test').Browser} browser
 * @param {string | undefined} address
 */
async function openPage(browser, address) {
  const page = await browser.newPage({ baseURL: address });
  page.on('pageerror', (error) => console.error(error));
  await page.route('**/heard/*', (route) => {
    const name = basename(decodeURIComponent(new URL(route.request().url()).pathname));
    const path = words.find((word) => basename(word) === name);
    return route.fulfill(path && existsSync(path) ? { path: resolve(path) } : { status: 404 });
  });
  await page.goto('/');
  /**
   * @param {'listeningTasks' | 'listenTo' | 'report'} name
   * @param {unknown} argument
   */
  return (name, argument) =>
    page.evaluate(
      async ([place, called, given]) => (await import(place))[called](given),
      /** @type {const} */ (['/app/flow/hearing/listening.ts', name, argument]),
    );
}

installPackages({ forTests: true });
if (!prepareTestBrowser()) process.exit(1);
mkdirSync(folder, { recursive: true });
const words = process.argv.slice(2);
const server = await startServer();
const browser = await chromium.launch({ executablePath: findBrowser() });
try {
  const address = server.resolvedUrls?.local[0];
  const ask = await openPage(browser, address);
  const tasks = await ask(
    'listeningTasks',
    words.map((word) => basename(word)),
  );
  /** @type {unknown[]} */
  const heard = [];
  const listen = async (/** @type {typeof ask} */ call) => {
    for (let task = tasks.shift(); task; task = tasks.shift()) {
      heard.push(...(await call('listenTo', task)));
      console.error(`Heard: ${task.mood?.name ?? task.mood ?? task.name ?? task.kind}`);
    }
  };
  // Songs are rendered on one processor each.
  const helpers = Math.min(4, Math.ceil(availableParallelism() / 2), tasks.length) - 1;
  const others = Array.from({ length: helpers }, () => openPage(browser, address));
  await Promise.all([listen(ask), ...others.map(async (call) => listen(await call))]);
  const table = await ask('report', heard);
  writeFileSync(join(folder, 'figures.txt'), `${table}\n`);
  console.log(table);
} finally {
  await browser.close();
  await server.close();
}
