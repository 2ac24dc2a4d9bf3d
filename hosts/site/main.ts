import { fileURLToPath } from 'node:url';

import { hour } from '~/base/durations';
import { errorText } from '~/base/error-text';

import { listen, listenHere } from './loopback';
import { openBrowser } from './open-browser';
import { createSite } from './server';
import { openApi, type SiteApi } from './site-api';
import { readSettings } from './site-settings';
import { choosePort, giveUp, giveUpPort } from './starting';

/** Storage in the browser belongs to the address, so it stays the same from start to start. */
const port = choosePort(8375);
/** Other computers get in only when the user says so. HOST wouldn't do: some systems set it themselves. */
const host = process.env.VESK_HOST || 'localhost';
const isHere = host === 'localhost' || host === '127.0.0.1';

/** How many ms may pass from a signal to the end. */
const longestEnding = 20_000;

// What the site keeps is nobody else's on this computer.
process.umask(0o077);
let api: SiteApi | undefined;
const site = createSite(fileURLToPath(new URL('../page', import.meta.url)), (request, response) => {
  if (api) api.answer(request, response);
  else response.writeHead(503).end();
});
site.on('upgrade', (request, socket, head) => {
  if (api) api.upgrade(request, socket, head);
  else socket.destroy();
});
// Large files take their time on slow lines.
site.requestTimeout = hour;
// A balancer keeps connections for a minute: it must be the one that closes them.
site.keepAliveTimeout = 75_000;
const listening = isHere ? listenHere(site, port) : listen(site, port, host);
const bound = await listening.catch((error: Error) => giveUpPort(port, error));
try {
  api = await openApi(readSettings(process.env, bound));
} catch (error) {
  giveUp(errorText(error));
}
const address = `http://${isHere ? 'localhost' : host}:${bound}/workspace`;
console.log(address);
openBrowser(address);

let stopping: Promise<void> | undefined;
// Whoever asks again, as npm's end does, doesn't cut it short.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => void (stopping ??= stop()));

/** Ends when what was asked for is stored. */
async function stop(): Promise<void> {
  site.close();
  site.closeAllConnections();
  // A database that doesn't answer has stored nothing that anybody was told of.
  setTimeout(() => process.exit(), longestEnding);
  await api?.close();
  process.exit();
}
