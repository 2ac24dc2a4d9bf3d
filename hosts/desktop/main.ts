import { once } from 'node:events';
import { accessSync, constants, mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import type { ViewRecord } from '~/base/desktop-door';

import { openBrowser } from '../site/open-browser';
import { choosePort, giveUp, giveUpPort } from '../site/starting';
import { makeAgentBridge } from './agent-bridge';
import { makeDesktopBridge } from './desktop-bridge';
import { openDoor } from './door';
import { askForFolder } from './folder-dialog';
import { KnownVaults } from './known-vaults';
import { makeLocalModels } from './local-models';
import { makeReadingThreads } from './reading-threads';
import { makeRecallScores } from './recall-scores';
import { makeServantBridge } from './servant-bridge';
import { makeServiceConnections } from './service-connections';
import { makeVaultBridge } from './vault-bridge';
import { makeWebBridge } from './web-bridge';
import { installedBrowser, openWindow } from './window';
import { WindowTokens } from './window-tokens';

const { env, platform } = process;

/** Where the shell keeps what is its own: the browser's profile, the list of vaults, account vaults. */
const home =
  env.VESK_HOME ||
  (platform === 'darwin' && join(homedir(), 'Library/Application Support/Vesk')) ||
  (platform === 'win32' && env.APPDATA && join(env.APPDATA, 'Vesk')) ||
  join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'vesk');

/** What the page remembers belongs to its address, so the port stays the same from start to start. */
const port = choosePort(8376);

try {
  mkdirSync(home, { recursive: true, mode: 0o700 });
  accessSync(home, constants.W_OK);
} catch {
  giveUp(`Vesk can't keep anything in ${home}: name another folder in VESK_HOME.`);
}

/** A window that is reloaded, or taken over by a browser that runs already, is there sooner. */
const patience = 10_000;

let pages = 0;
let wasShown = false;
/** The browser has ended after it showed the page. One that ends before has left that to another. */
let isClosed = false;
let leaving: NodeJS.Timeout | undefined;

/** The shell ends with its window. */
function followWindow(): void {
  clearTimeout(leaving);
  if (!window || pages > 0) return;
  leaving = setTimeout(() => void stop(), isClosed ? 0 : patience);
}

const web = makeWebBridge({
  program: installedBrowser(),
  profile: join(home, 'web-profile'),
  search: env.VESK_SEARCH || 'https://www.google.com/search?q=',
});
/** Where models run on this computer. */
const models = { address: env.VESK_MODEL_SERVER || 'http://127.0.0.1:8080/v1' };
const tokens = await WindowTokens.open(join(home, 'window-key'));
const door = await openDoor({
  folder: fileURLToPath(new URL('../page', import.meta.url)),
  script: readFileSync(new URL('./shell.js', import.meta.url), 'utf8'),
  port,
  tokens,
  bridges: {
    desktop: makeDesktopBridge({ close: () => void stop(), open: openView }),
    vault: makeVaultBridge({
      known: new KnownVaults(join(home, 'vaults.json')),
      accounts: join(home, 'accounts'),
      disk: makeReadingThreads(new URL('./reading-thread.js', import.meta.url)),
      askForFolder: env.VESK_FOLDER ? async () => env.VESK_FOLDER ?? null : askForFolder,
    }),
    servant: makeServantBridge({
      ...makeLocalModels(models),
      ...makeServiceConnections(join(home, 'connections.json')),
      ...makeRecallScores(models),
    }),
    zem: makeAgentBridge(),
    web,
  },
  onPages(count) {
    pages = count;
    wasShown = true;
    followWindow();
  },
}).catch((error: Error) => giveUpPort(port, error));

const profile = join(home, 'profile');
const window = openWindow(door.makeTicket(), profile);
if (window) {
  window.on('error', showInBrowser);
  window.on('exit', (code) => {
    isClosed = wasShown;
    if (code && !wasShown) showInBrowser();
    else followWindow();
  });
} else showInBrowser();

process.once('SIGINT', () => void stop());
process.once('SIGTERM', () => void stop());

/** Where no window of its own can be had, Vesk is a page like others. */
function showInBrowser(): void {
  console.log(door.address);
  openBrowser(door.makeTicket());
}

/** Opens a window beside the main one, in the browser that shows it. */
async function openView(view: ViewRecord): Promise<void> {
  const address = door.makeTicket(view);
  const opener = openWindow(address, profile);
  if (opener) await once(opener, 'spawn');
  else if (!openBrowser(address)) console.log(address);
}

/** Ends when all that the pages asked for is written. */
async function stop(): Promise<void> {
  // Windows that stay open find the next run of the shell.
  if (pages === 0) await tokens.forget();
  // A page that doesn't answer would keep the door open.
  const webEnded = web.close();
  await door.close();
  await webEnded;
  window?.kill();
  process.exit();
}
