import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

import { findBrowser } from './find-browser.mjs';
import { run } from './prepare.mjs';

const fonts = ['fonts-noto-cjk', 'fonts-noto-color-emoji'];

/** Installs the browser that tests run in and the fonts for its pictures where that may be done, else says what to install. */
export function prepareTestBrowser() {
  const packages = findBrowser() ? fonts : ['chromium-headless-shell', ...fonts];
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    const missing = packages.filter((name) => spawnSync('dpkg', ['-s', name]).status !== 0);
    const install = `apt-get install -y --no-install-recommends ${missing.join(' ')}`;
    if (missing.length > 0) run(`apt-get update && DEBIAN_FRONTEND=noninteractive ${install}`);
  }
  if (findBrowser()) return;
  console.error(
    'The tests need a browser: install chromium-headless-shell or Chromium, or name its program in VESK_BROWSER.',
  );
}
