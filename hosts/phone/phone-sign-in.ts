import type { Fields } from '~/base/fields';

import {
  launchSignIn,
  readSignInReturn,
  type SignInLaunch,
  type SignInReturn,
} from '../desktop/accounts/sign-in-address';

interface PhoneSignIn {
  /** What the page asks for. */
  readonly actions: Readonly<Record<string, (input: Fields) => unknown>>;
  /** What the phone does with a link that belongs to the app. */
  takeLink(address: string): void;
}

/** Signs in through the phone's browser. How that ended waits here until the page comes to the front. */
export function makePhoneSignIn(openBrowser: (address: string) => void): PhoneSignIn {
  let awaited: SignInLaunch | undefined;
  let finished: SignInReturn | undefined;
  return {
    actions: {
      async authStart({ authorize }) {
        awaited = await launchSignIn(authorize);
        openBrowser(awaited.address);
      },
      authPeek: () => finished,
      authClear({ state }) {
        if (finished?.state === state) finished = undefined;
      },
    },
    takeLink(address) {
      const back = readSignInReturn(address);
      // Any page can make such a link up.
      if (!back || !awaited || back.state !== awaited.state) return;
      finished =
        back.code === undefined ? back : { ...back, code: awaited.completeCode(back.code) };
      awaited = undefined;
    },
  };
}
