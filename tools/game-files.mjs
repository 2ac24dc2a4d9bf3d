import { readFileSync } from 'node:fs';
import { extname } from 'node:path';

const folder = new URL('../node_modules/stockfish.js/', import.meta.url);
const place = '/vendor/chess-engine/';
const note = 'Origin.txt';
const names = ['stockfish.wasm.js', 'stockfish.wasm', 'Copying.txt', 'Readme.md', note];

/** @param {string} name */
const read = (name) => readFileSync(new URL(name, folder));

/** Says where the engine comes from, to whoever finds it there. */
function origin() {
  const { name, version, license, homepage } = JSON.parse(read('package.json').toString());
  return [
    `${name} ${version}, unchanged. License: ${license} (Copying.txt).`,
    `Source: ${homepage.replace(/#.*/, '')}`,
    'Vesk only exchanges lines of text with it.\n',
  ].join('\n');
}

/** @param {string} name */
const contentOf = (name) => (name === note ? origin() : read(name));

const types = new Map([
  ['.js', 'text/javascript'],
  ['.wasm', 'application/wasm'],
]);

/**
 * Puts the chess engine beside the page, in development, too. It is a program of its own, under a licence of its
 * own: nothing of it may be imported.
 * @returns {import('vite').Plugin}
 */
export function gameFiles() {
  return {
    name: 'vesk-game-files',
    applyToEnvironment: ({ name }) => name === 'client',
    generateBundle() {
      for (const name of names) {
        this.emitFile({ type: 'asset', fileName: place.slice(1) + name, source: contentOf(name) });
      }
    },
    configureServer(server) {
      server.middlewares.use(place, (request, response, next) => {
        const name = (request.url ?? '').replace(/^\/|\?.*/g, '');
        if (!names.includes(name)) return next();
        const type = types.get(extname(name)) ?? 'text/plain; charset=utf-8';
        response.setHeader('content-type', type).end(contentOf(name));
      });
    },
  };
}
