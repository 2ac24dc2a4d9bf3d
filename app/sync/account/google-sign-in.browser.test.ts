import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { veskGoogleMark } from './account-client';
import { accountStore } from './account-store';
import { browserWait, pickUpPhoneSignIn, signInWithGoogle } from './google-sign-in';

const site = vi.spyOn(globalThis, 'fetch');
const signedOut = accountStore.get();
const haru = { id: 'u', email: 'haru@deungdae.kr' };

beforeEach(() => {
  site.mockReset();
  site.mockImplementation(() => Promise.resolve(Response.json({ user: haru })));
});
afterEach(() => {
  globalThis.veskDesktop = undefined;
  globalThis.veskMobile = undefined;
  accountStore.set(signedOut);
});

it('gets the code from the desktop shell', async () => {
  const signIn = vi.fn(() => Promise.resolve('code'));
  const shell = { ready: () => Promise.resolve(), close: () => Promise.resolve(), signIn };
  globalThis.veskDesktop = shell;
  await signInWithGoogle();
  expect(signIn).toHaveBeenCalledWith(veskGoogleMark());
  expect(accountStore.get()).toMatchObject({ user: haru, busy: false, error: null });

  signIn.mockRejectedValueOnce(new Error('shell: Invalid desktop authorization.'));
  await expect(signInWithGoogle()).rejects.toThrow('앱을 업데이트하거나');

  // The user closed Google's page, of which the shell hears nothing.
  signIn.mockReturnValueOnce(new Promise(() => {}));
  accountStore.set(signedOut);
  const waiting = signInWithGoogle();
  await vi.waitFor(() => expect(browserWait.get()).not.toBeNull());
  browserWait.get()?.leave();
  await waiting;
  expect(accountStore.get()).toEqual(signedOut);
});

/** A phone shell at which this sign-in waits. */
function phoneWith(finished: object) {
  const request = vi.fn((action: string) =>
    Promise.resolve(action === 'authPeek' ? finished : undefined),
  );
  globalThis.veskMobile = { request };
  return request;
}
const cleared = ['authClear', { state: 's' }];

it('takes over once what was finished in the browser of a phone', async () => {
  const request = phoneWith({ state: 's', code: 'code' });
  await Promise.all([pickUpPhoneSignIn(), pickUpPhoneSignIn()]);
  expect(accountStore.get().user).toEqual(haru);
  expect(request.mock.calls).toEqual([['authPeek'], cleared]);
});

it.each([
  [{ error: '취소했어요.' }, '취소했어요.'],
  [{}, '로그인을 다시 시작해 주세요.'],
  [{ code: 'used' }, '링크가 만료됐거나'],
])('a sign-in on a phone that ended as %j is told once', async (end, told) => {
  const request = phoneWith({ state: 's', ...end });
  site.mockResolvedValueOnce(Response.json({ code: 'INVALID_TOKEN' }, { status: 400 }));
  await expect(pickUpPhoneSignIn()).rejects.toThrow(told);
  expect(request.mock.calls.at(-1)).toEqual(cleared);
  expect(accountStore.get().user).toBeNull();
});
