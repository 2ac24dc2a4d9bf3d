import { fileURLToPath } from 'node:url';

import { openBrowser } from './open-browser';
import { createSite } from './server';

/** Storage in the browser belongs to the address, so it stays the same from start to start. */
const port = Number(process.env.PORT || 8375);
const host = process.env.HOST || '127.0.0.1';

function stop(reason: string): never {
  console.error(reason);
  process.exit(1);
}

if (!Number.isInteger(port) || port < 0 || port > 65535) stop('PORT must be a number up to 65535.');

const site = createSite(fileURLToPath(new URL('../page', import.meta.url)));
site.on('error', (error: NodeJS.ErrnoException) =>
  stop(
    error.code === 'EADDRINUSE'
      ? `Port ${port} is in use: stop the program that uses it, or set another one in PORT.`
      : `The site could not be served: ${error.message}`,
  ),
);
site.listen(port, host, () => {
  const bound = site.address();
  const shownPort = typeof bound === 'object' && bound ? bound.port : port;
  const address = `http://${host === '127.0.0.1' ? 'localhost' : host}:${shownPort}/workspace`;
  console.log(address);
  if (!process.env.CI) openBrowser(address);
});
