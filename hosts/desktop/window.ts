import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';

import type { ViewRecord } from '~/base/desktop-door';

import { asGroup } from './program-groups';
import type { WindowPlace } from './window-place';

const { env, platform } = process;
const run = promisify(execFile);

/** Browsers that can show a page in a window without tabs and address, where each system keeps them. */
function browserPlaces(): readonly string[] {
  if (platform === 'darwin') {
    return ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    );
  }
  if (platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LocalAppData];
    return ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'] //
      .flatMap((program) => folders.map((folder) => join(folder ?? '', program)));
  }
  const names = ['google-chrome', 'chromium', 'chromium-browser', 'microsoft-edge'];
  const folders = (env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function isProgram(place: string): boolean {
  try {
    accessSync(place, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The program of a browser that Vesk may use, or nothing where none is installed. */
export const installedBrowser = (): string | undefined =>
  env.VESK_BROWSER || browserPlaces().find(isProgram);

const hasDisplay = (): boolean =>
  platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);

/** Where the page of a window lies. The browser names the window for the system after it. */
export const pathOfWindow = ({ kind, servantId }: Partial<ViewRecord> = {}): string =>
  ['/workspace', kind, servantId].filter((part) => part !== undefined).join('/');

/**
 * Browsers can't order their windows. On Linux wmctrl does it, where it is installed. It knows a window by the class
 * that the browser makes of its path.
 */
async function orderWindow(order: string, view?: ViewRecord, ...options: string[]): Promise<void> {
  const name = `127.0.0.1_${pathOfWindow(view).replaceAll('/', '_')}.Vesk`;
  if (platform === 'linux') await run('wmctrl', ['-x', order, name, ...options]).catch(() => {});
}

export const bringToFront = (): Promise<void> => orderWindow('-a');

/** Puts a window where browsers let no page put it: on another screen, or all over one. */
export async function placeWindow(place: WindowPlace, view?: ViewRecord): Promise<void> {
  const { x, y, width, height, isMaximised } = place;
  const numbers = [x, y, width, height].map(Math.round);
  await orderWindow('-r', view, '-e', `0,${numbers.join()}`);
  if (isMaximised) await orderWindow('-r', view, '-b', 'add,maximized_vert,maximized_horz');
}

/** Keeps a window that has just opened above the others, and leaves the focus to the main one. */
export async function keepAbove(view: ViewRecord): Promise<void> {
  await orderWindow('-r', view, '-b', 'add,above,skip_taskbar');
  await bringToFront();
}

/**
 * Opens the address in an application window of an installed browser, with a profile of its own, so
 * that what the page remembers stays. Nothing without a display or a browser.
 */
export function openWindow(address: string, profile: string): ChildProcess | undefined {
  const browser = installedBrowser();
  if (env.CI || !hasDisplay() || !browser) return undefined;
  return spawn(
    browser,
    [
      `--app=${address}`,
      `--user-data-dir=${profile}`,
      '--class=Vesk',
      '--no-first-run',
      '--no-default-browser-check',
      '--hide-crash-restore-bubble',
      // Servants live on while the window is out of sight, and speak before the user has pressed anything.
      '--disable-background-timer-throttling',
      '--autoplay-policy=no-user-gesture-required',
    ],
    // A terminal that closes ends what was started there: the browser would go before its pages have saved.
    { stdio: 'ignore', detached: asGroup.detached },
  );
}
