import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import type { ViewRecord } from '~/base/desktop-door';

import { makeDesktopBridge } from './desktop-bridge';
import { openDoor } from './door';
import { askForFolder } from './folder-dialog';
import { KnownVaults } from './known-vaults';
import { makeVaultBridge } from './vault-bridge';
import { hasCode } from './whole-file';
import { openWindow } from './window';

const { env, platform } = process;

/** Where the shell keeps what is its own: the browser's profile, the list of vaults, account vaults. */
const home =
  env.VESK_HOME ||
  (platform === 'darwin' && join(homedir(), 'Library/Application Support/Vesk')) ||
  (platform === 'win32' && env.APPDATA && join(env.APPDATA, 'Vesk')) ||
  join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'vesk');

/** What the page remembers belongs to its address, so the port stays the same from start to start. */
const port = Number(env.PORT || 8376);

/** A window that is reloaded, or taken over by a browser that runs already, is there sooner. */
const patience = 10_000;

let pages = 0;
let wasShown = false;
let leaving: NodeJS.Timeout | undefined;

/** The shell ends with its window. */
function followWindow(): void {
  clearTimeout(leaving);
  if (!window || pages > 0) return;
  const isClosed = wasShown && window.exitCode !== null;
  leaving = setTimeout(() => void stop(), isClosed ? 0 : patience);
}

const door = await openDoor({
  folder: fileURLToPath(new URL('../page', import.meta.url)),
  port,
  bridges: {
    desktop: makeDesktopBridge({ close: () => void stop(), open: openView }),
    vault: makeVaultBridge({
      known: new KnownVaults(join(home, 'vaults.json')),
      accounts: join(home, 'accounts'),
      askForFolder: env.VESK_FOLDER ? async () => env.VESK_FOLDER ?? null : askForFolder,
    }),
  },
  onPages(count) {
    pages = count;
    wasShown = true;
    followWindow();
  },
}).catch((error: unknown) => {
  console.error(
    hasCode(error, 'EADDRINUSE')
      ? `Port ${port} is in use: Vesk is running already, or another program needs a different PORT.`
      : `Vesk could not start: ${String(error)}`,
  );
  process.exit(1);
});

const profile = join(home, 'profile');
const window = openWindow(door.makeTicket(), profile);
if (window) {
  window.on('error', () => console.log(door.address));
  window.on('exit', (code) => {
    if (code && !wasShown) console.log(door.address);
    else followWindow();
  });
} else console.log(door.address);

process.once('SIGINT', () => void stop());
process.once('SIGTERM', () => void stop());

/** Opens a window beside the main one, in the browser that shows it. */
async function openView(view: ViewRecord): Promise<void> {
  const address = door.makeTicket(view);
  const opener = openWindow(address, profile);
  if (opener) await once(opener, 'spawn');
  else console.log(address);
}

/** Ends when all that the pages asked for is written. */
async function stop(): Promise<void> {
  await door.close();
  window?.kill();
  process.exit();
}
