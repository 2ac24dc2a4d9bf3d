import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];

/**
 * The program of the browser that tests run in: the one named by VESK_BROWSER, else the first that
 * is installed.
 * @returns {string | undefined}
 */
export function findBrowser() {
  if (process.env.VESK_BROWSER) return process.env.VESK_BROWSER;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram);
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
