import { fileURLToPath } from 'node:url';

import { openBrowser } from './open-browser';
import { createSite } from './server';
import { choosePort, giveUpPort } from './starting';

/** Storage in the browser belongs to the address, so it stays the same from start to start. */
const port = choosePort(8375);
/** Other computers get in only when the user says so. HOST wouldn't do: some systems set it themselves. */
const host = process.env.VESK_HOST || '127.0.0.1';

const site = createSite(fileURLToPath(new URL('../page', import.meta.url)));
site.on('error', (error) => giveUpPort(port, error));
site.listen(port, host, () => {
  const bound = site.address();
  const shownPort = typeof bound === 'object' && bound ? bound.port : port;
  const address = `http://${host === '127.0.0.1' ? 'localhost' : host}:${shownPort}/workspace`;
  console.log(address);
  openBrowser(address);
});
