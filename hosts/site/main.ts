import { fileURLToPath } from 'node:url';

import { listen, listenHere } from './loopback';
import { openBrowser } from './open-browser';
import { createSite } from './server';
import { choosePort, giveUpPort } from './starting';

/** Storage in the browser belongs to the address, so it stays the same from start to start. */
const port = choosePort(8375);
/** Other computers get in only when the user says so. HOST wouldn't do: some systems set it themselves. */
const host = process.env.VESK_HOST || 'localhost';
const isHere = host === 'localhost' || host === '127.0.0.1';

const site = createSite(fileURLToPath(new URL('../page', import.meta.url)));
const listening = isHere ? listenHere(site, port) : listen(site, port, host);
const bound = await listening.catch((error: Error) => giveUpPort(port, error));
const address = `http://${isHere ? 'localhost' : host}:${bound}/workspace`;
console.log(address);
openBrowser(address);
