import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { findBrowser } from './find-browser.mjs';

/**
 * The browser that tests run in, as a program for the desktop shell. Browsers guard root only when told not
 * to, which the shell never says: tests may run as root, people shouldn't.
 * @param {string} folder where a script that says it may lie
 * @returns {string}
 */
export function sandboxFreeBrowser(folder) {
  const browser = findBrowser() ?? '';
  if (process.getuid?.() !== 0) return browser;
  const script = join(folder, 'browser');
  writeFileSync(script, `#!/bin/sh\nexec '${browser}' --no-sandbox "$@"\n`, { mode: 0o755 });
  return script;
}
