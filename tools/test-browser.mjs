import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

import { findBrowser } from './find-browser.mjs';
import { run } from './prepare.mjs';

const fonts = ['fonts-noto-cjk', 'fonts-noto-color-emoji'];

/**
 * Installs the browser that tests run in and the fonts for its pictures where that may be done, else says
 * what to install.
 * @returns {boolean} whether there is a browser
 */
export function prepareTestBrowser() {
  if (existsSync('/etc/debian_version')) installOnDebian();
  if (findBrowser()) return true;
  console.error(
    'The tests need a browser: install Chromium or Chrome, or name its program in VESK_BROWSER.',
  );
  return false;
}

function installOnDebian() {
  const packages = findBrowser() ? fonts : ['chromium-headless-shell', ...fonts];
  const missing = packages.filter((name) => spawnSync('dpkg', ['-s', name]).status !== 0);
  if (missing.length === 0) return;
  const install = `apt-get install -y --no-install-recommends ${missing.join(' ')}`;
  if (process.getuid?.() === 0) run(`apt-get update && DEBIAN_FRONTEND=noninteractive ${install}`);
  else console.error(`The tests need what is missing here: sudo ${install}`);
}
