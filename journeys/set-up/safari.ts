import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { test as base } from './account-site';
import { expect } from './journey';

/** The application in Safari's engine, on a site where nobody has an account yet. */
interface Safari {
  /** Clicks on the button or field of this name, as soon as it is there. */
  press(name: string): Promise<void>;
  /** Types where the focus is, Korean as an input method does. */
  type(text: string): Promise<void>;
  /** What a script returns. */
  read(script: string): Promise<unknown>;
  reload(): Promise<void>;
}

export const test = base.extend<{ readonly safari: Safari }>({
  safari: async ({ accounts }, lend) => {
    const home = await mkdtemp(join(tmpdir(), 'vesk-safari-'));
    const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    const [display] = await once(screen.stdout, 'data');
    // No other screen has this number.
    const port = 4400 + Number(display);
    const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
      env: { ...process.env, DISPLAY: `:${Number(display)}`, VESK_SAFARI_HOME: home },
      stdio: 'ignore',
      // With a group of its own, so that its browser ends with it.
      detached: true,
    });
    try {
      await lend(
        await openPage(`http://127.0.0.1:${port}/session`, `${accounts.origin}/workspace`),
      );
    } finally {
      if (driver.pid) process.kill(-driver.pid);
      screen.kill();
      await rm(home, { recursive: true, maxRetries: 5 });
    }
  },
});

const options = {
  'webkitgtk:browserOptions': {
    binary: fileURLToPath(new URL('safari-page.py', import.meta.url)),
    args: [],
  },
};

async function openPage(sessions: string, address: string): Promise<Safari> {
  const ask = async (place: string, body?: object) => {
    const request = body && { method: 'POST', body: JSON.stringify(body) };
    const { value } = await (await fetch(sessions + place, request)).json();
    if (value?.error) throw new Error(`${value.error}: ${value.message}`);
    return value;
  };
  let page = '';
  await expect(async () => {
    const { sessionId } = await ask('', { capabilities: { alwaysMatch: options } });
    page = `/${sessionId}`;
  }).toPass();
  /** Elements come as objects with one strangely named field. */
  const askElement = async (element: object, action: string, body: object) =>
    ask(`${page}/element/${Object.values(element)[0]}/${action}`, body);
  await ask(`${page}/url`, { url: address });
  return {
    press: (name) =>
      // A button may be there before it can be pressed.
      expect(async () => {
        const value = `//*[self::button or self::input][normalize-space()="${name}" or @aria-label="${name}"]`;
        await askElement(await ask(`${page}/element`, { using: 'xpath', value }), 'click', {});
      }).toPass(),
    type: async (text) => askElement(await ask(`${page}/element/active`), 'value', { text }),
    read: (script) => ask(`${page}/execute/sync`, { script, args: [] }),
    reload: () => ask(`${page}/refresh`, {}),
  };
}
