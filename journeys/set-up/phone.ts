import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Browser, Page } from '@playwright/test';

import type { NativePort } from '~/base/phone-door';

import { makePhoneShell, type PhoneShell } from '../../hosts/phone/native-port';
import { diskFolder, type Folder } from './folders';
import { site, test as base } from './journey';

declare global {
  /** The phone's answer to a message of the page. */
  var askPhone: (message: string) => Promise<string>;
  var veskBack: (() => boolean) | undefined;
}

/** A page on a phone's narrow screen. */
async function openPhonePage(browser: Browser, address: string): Promise<Page> {
  const context = await browser.newContext({
    baseURL: address,
    locale: 'ko-KR',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    reducedMotion: 'reduce',
  });
  return context.newPage();
}

/** A finger goes in a straight line, as quickly as people do it, however busy this machine is. */
export async function swipe(
  page: Page,
  from: readonly [x: number, y: number],
  to: readonly [x: number, y: number],
): Promise<void> {
  const session = await page.context().newCDPSession(page);
  let timestamp = Date.now() / 1000;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: readonly [number, number]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at ? [{ x: at[0], y: at[1] }] : [],
      timestamp: (timestamp += 0.016),
    });
  await touch('touchStart', from);
  const steps = 8;
  for (let step = 1; step <= steps; step++) {
    const way = step / steps;
    await touch('touchMove', [
      from[0] + (to[0] - from[0]) * way,
      from[1] + (to[1] - from[1]) * way,
    ]);
  }
  await touch('touchEnd');
  await session.detach();
}

interface PhoneApp {
  readonly page: Page;
  readonly shell: PhoneShell;
  /** Everything that the page asked the phone for. */
  readonly asked: readonly string[];
  makeFolder(name: string): Folder;
  /** Presses the phone's own back button. */
  pressBack(): Promise<void>;
  /** Sends the app to the background, and brings it back. */
  leaveAndReturn(): Promise<void>;
  /** Starts the app and lets the user pick the folder as their vault. */
  openVault(folder: Folder): Promise<void>;
  close(): Promise<void>;
}

/** Journeys in the app on a phone where nobody has used it yet. */
export const test = base.extend<{ readonly phone: PhoneApp }>({
  phone: async ({ browser }, lend) => {
    const phone = await startPhoneApp(browser);
    await lend(phone);
    await phone.close();
  },
});

export async function startPhoneApp(browser: Browser, address = site()): Promise<PhoneApp> {
  const home = await mkdtemp(join(tmpdir(), 'vesk-phone-'));
  const choice = join(home, 'choice');
  const page = await openPhonePage(browser, address);
  const fire = (event: string, detail?: unknown) =>
    page.evaluate(
      ([name, content]) => void window.dispatchEvent(new CustomEvent(name, { detail: content })),
      [event, detail] as const,
    );
  const shell = makePhoneShell({
    home,
    mayUseAllFiles: false,
    askForFolder: () => readFile(choice, 'utf8').catch(() => null),
    // The page may be gone by then.
    fire: (event, detail) => void fire(event, detail).catch(() => undefined),
  });
  const asked: string[] = [];
  await page.exposeFunction('askPhone', (message: string) => {
    asked.push(Object(JSON.parse(message)).action);
    return shell.answer(message);
  });
  await page.addInitScript(() => {
    const port: NativePort = {
      onmessage: null,
      postMessage: (message) =>
        void globalThis.askPhone(message).then((data) => port.onmessage?.({ data })),
    };
    globalThis.VeskNative = port;
  });
  return {
    page,
    shell,
    asked,
    makeFolder: (name) => diskFolder(home, name, choice),
    async openVault(folder) {
      await folder.choose();
      await page.goto('/workspace');
      await page.getByRole('button', { name: '폴더 열기' }).click();
    },
    async pressBack() {
      if (!(await page.evaluate(() => globalThis.veskBack?.()))) await page.goBack();
    },
    async leaveAndReturn() {
      await fire('vesk:mobile-pause');
      await fire('vesk:mobile-resume');
    },
    async close() {
      await page.context().close();
      shell.close();
      await rm(home, { recursive: true });
    },
  };
}
