import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { minute } from '~/base/durations';

import type { Bridge } from '../bridge';
import { launchSignIn, readSignInReturn } from './sign-in-address';
import { registerVeskAddresses } from './vesk-addresses';

interface BrowserSignIn {
  readonly site: string;
  /** Where sign-ins wait for the browser to come back. */
  readonly folder: string;
  /** Starts the program that calls `leaveReturn` with this folder and an address. */
  readonly command: readonly string[];
  readonly openBrowser: (address: string) => void;
}

/** The site forgets as soon that an application waits. */
const signInTime = 10 * minute;
const lookEvery = 250;

/** Answers `signIn` of `veskDesktop`. */
export const makeSignInBridge = (shell: BrowserSignIn): Bridge => ({
  windows: ['main'],
  async answer(operation, { authorize }, { signal }) {
    if (operation !== 'signIn') throw new Error('지원하지 않는 요청입니다.');
    return signIn(shell, authorize, signal);
  },
});

/**
 * Lets the user sign in with Google in their browser, and resolves to the code for which the site gives the
 * application a session of its own. The signal ends the waiting.
 */
async function signIn(
  { site, folder, command, openBrowser }: BrowserSignIn,
  authorize: unknown,
  signal: AbortSignal,
): Promise<string> {
  const { address, state, completeCode } = await launchSignIn(authorize, site);
  await registerVeskAddresses([...command, folder]);
  const place = join(folder, state);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await writeFile(place, '', { mode: 0o600 });
  try {
    openBrowser(address);
    for (const end = Date.now() + signInTime; Date.now() < end;) {
      const left = await readFile(place, 'utf8');
      if (left.endsWith('\n')) {
        const { code, error } = readSignInReturn(left.trim()) ?? {};
        if (code !== undefined) return completeCode(code);
        throw new Error(error);
      }
      await delay(lookEvery, undefined, { signal });
    }
    throw new Error(`로그인을 ${signInTime / minute}분 동안 기다렸어요. 다시 시도해 주세요.`);
  } finally {
    await rm(place, { force: true });
  }
}

/**
 * Leaves the address that the browser came back with for the sign-in that waits for it. One that nobody waits
 * for is dropped: any page can send the user to such an address.
 */
export async function leaveReturn(folder: string, address: string): Promise<void> {
  const state = readSignInReturn(address)?.state;
  // Only a file that is there is opened.
  if (state) await writeFile(join(folder, state), `${address}\n`, { flag: 'r+' }).catch(() => {});
}
