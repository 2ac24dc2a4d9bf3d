import { once } from 'node:events';
import { accessSync, constants, mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

import type { ViewRecord } from '~/base/desktop-door';
import { errorText } from '~/base/error-text';

import { openBrowser } from '../site/open-browser';
import { siteAddress, userFolder } from '../site/shared-settings';
import { choosePort, giveUp, giveUpPort } from '../site/starting';
import { makeAgentBridge } from './brains/agent-bridge';
import { makeAgentRecords } from './senses/agent-records';
import { AivisEngine } from './voices/aivis-engine';
import { makeAivisModels } from './voices/aivis-models';
import { makeBeatRequests } from './senses/beat-requests';
import { leaveReturn, makeSignInBridge } from './accounts/browser-sign-in';
import { brokerAddresses, type BrokerAddresses } from './market/broker-requests';
import { makeCharacterModels, modelFolder } from './characters/character-models';
import { makeDesktopBridge } from './desktop-bridge';
import { openDoor, summonShell } from './door';
import { askForFolder } from './files/folder-dialog';
import { makeForegroundWindow } from './senses/foreground-window';
import { KnownVaults } from './files/known-vaults';
import { makeLocalModels } from './brains/local-models';
import { makeMarketBridge } from './market/market-bridge';
import { makeReadingThreads } from './files/reading-threads';
import { makeRecallScores } from './brains/recall-scores';
import { makeServantBridge } from './servant-bridge';
import { makeServiceConnections } from './brains/service-connections';
import { SiteCookies } from './accounts/site-cookies';
import { forwardToSite } from './accounts/site-road';
import { makeSpeechVoices } from './voices/speech-voices';
import { makeVaultBridge } from './files/vault-bridge';
import { makeWebBridge } from './web/web-bridge';
import { bringToFront, installedBrowser, keepAbove, openWindow, placeWindow } from './window';
import { WindowTokens } from './window-tokens';
import { makeWorkBridge } from './work/work-bridge';
import { makeWorldNews } from './senses/world-news';

const { env, argv } = process;

// The system starts this program, too, when the user's browser comes back from signing in.
const [waiting, returned] = argv.slice(2);
if (waiting && returned?.startsWith('vesk:')) {
  await leaveReturn(waiting, returned);
  process.exit();
}

/** Where the shell keeps what is its own: the browser's profile, the list of vaults, account vaults. */
const home = userFolder(env);

/** What the page remembers belongs to its address, so the port stays the same from start to start. */
const port = choosePort(8376);

try {
  mkdirSync(home, { recursive: true, mode: 0o700 });
  accessSync(home, constants.W_OK);
} catch {
  giveUp(`Vesk can't keep anything in ${home}: name another folder in VESK_HOME.`);
}

/** A window that is reloaded, or taken over by a browser that runs already, is there sooner. */
const longestReload = 10_000;
/** How long the browser may take to end by itself, in ms. */
const browserEnd = 3_000;

let pages = 0;
let wasShown = false;
/** The browser has ended after it showed the page. One that ends before has left that to another. */
let isClosed = false;
let leaving: NodeJS.Timeout | undefined;
let ending: Promise<void> | undefined;

/** The shell ends with its window. */
function followWindow(): void {
  clearTimeout(leaving);
  if (!window || pages > 0) return;
  leaving = setTimeout(() => void stop(), isClosed ? 0 : longestReload);
}

const web = makeWebBridge({
  program: installedBrowser(),
  profile: join(home, 'web-profile'),
  search: env.VESK_SEARCH || 'https://www.google.com/search?q=',
});
/** Where models run on this computer. */
const models = { address: env.VESK_MODEL_SERVER || 'http://127.0.0.1:8080/v1' };
/** Where the coding agent keeps its settings and records. */
const agentHome = env.CLAUDE_CONFIG_DIR || join(homedir(), '.claude');
const aivis = new AivisEngine({
  program: env.VESK_AIVIS,
  settings: join(home, 'voice-engine.json'),
});
const characters = makeCharacterModels(env.VESK_MODELS || modelFolder());
const site = chooseSite();
const broker = chooseBroker();
const tokens = await WindowTokens.open(join(home, 'window-key'));
const door = await openDoor({
  folder: fileURLToPath(new URL('../page', import.meta.url)),
  script: readFileSync(new URL('./shell.js', import.meta.url), 'utf8'),
  port,
  tokens,
  road: forwardToSite(site, await SiteCookies.open(join(home, 'site-session'), site)),
  sendFile: characters.send,
  bridges: {
    desktop: makeDesktopBridge({
      close: () => void stop(),
      open: openView,
      browse: openBrowser,
      place: placeWindow,
      keepAbove,
      characters: join(home, 'characters.json'),
    }),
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
      ...makeForegroundWindow(),
      ...makeAgentRecords(join(agentHome, 'projects')),
      ...characters.requests,
      ...makeBeatRequests(),
      ...makeSpeechVoices({ server: env.VESK_SPEECH_SERVER, voice: env.VESK_SPEECH_VOICE, aivis }),
      ...aivis.requests,
      ...makeAivisModels(aivis),
      ...makeWorldNews(env.VESK_NEWS),
    }),
    zem: makeAgentBridge(),
    work: makeWorkBridge({
      folder: join(home, 'work-link'),
      settings: join(agentHome, 'settings.json'),
    }),
    account: makeSignInBridge({
      site,
      folder: join(home, 'signing-in'),
      command: [process.execPath, fileURLToPath(import.meta.url)],
      openBrowser: showAddress,
    }),
    web,
    market: makeMarketBridge({
      addresses: broker,
      keyFile: join(home, 'broker-keys.json'),
      orderFile: join(home, 'sent-orders.json'),
      folders: [process.cwd(), home],
    }),
  },
  onPages(count) {
    pages = count;
    wasShown = true;
    followWindow();
  },
  onSummons() {
    // After the main window a character stays for a moment, and the shell with it.
    const isWindowless = pages === 0 && wasShown;
    void (isWindowless ? openView() : bringToFront()).catch(showInBrowser);
  },
}).catch(async (error: Error) => {
  if (!(await summonShell(port, tokens))) return giveUpPort(port, error);
  console.log('Vesk is open already.');
  return process.exit();
});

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

// A terminal that closes says SIGHUP. It and npm say most things twice, while pages are still saving.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => void stop());

/** Where no window of its own can be had, Vesk is a page like others. */
function showInBrowser(): void {
  console.log(door.address);
  openBrowser(door.makeTicket());
}

/** Opens another window in the browser that shows the first one. Without a view it is a main one. */
async function openView(view?: ViewRecord): Promise<void> {
  const address = door.makeTicket(view);
  const opener = openWindow(address, profile);
  if (opener) await once(opener, 'spawn');
  else showAddress(address);
}

function showAddress(address: string): void {
  if (!openBrowser(address)) console.log(address);
}

/** The site with the user's account; usually one that runs on this computer, too. */
function chooseSite(): string {
  try {
    return siteAddress(env, 8375);
  } catch (error) {
    return giveUp(errorText(error));
  }
}

/** The broker, or what plays it on this computer. */
function chooseBroker(): BrokerAddresses {
  try {
    return brokerAddresses(env.VESK_BROKER);
  } catch (error) {
    return giveUp(errorText(error));
  }
}

/** Ends when all that the pages asked for is written. */
function stop(): Promise<void> {
  ending ??= end();
  return ending;
}

async function end(): Promise<void> {
  // Windows that stay open find the next run of the shell.
  if (pages === 0) await tokens.forget();
  // A page that doesn't answer would keep the door open.
  const webEnded = web.close();
  await door.close();
  await webEnded;
  // Pages close their windows, and the browser ends: one that is killed forgets what they kept last.
  if (window?.exitCode === null) {
    await Promise.race([once(window, 'exit'), delay(browserEnd)]);
  }
  window?.kill();
  process.exit();
}
