import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { veskGoogleMark } from '../account/account-client';
import { forgetDesktopAuth, readPendingReturn } from './pending-return';
import { buildReturnUrl, handleDesktopAuthReturn, parseLaunchRequest } from './return-page';

const site = vi.spyOn(globalThis, 'fetch');
const here = location.href;
const state = '0123456789abcdef'.repeat(4);
const root = document.createElement('div');
root.id = 'root';

beforeEach(() => {
  localStorage.setItem('vesk-language', 'en');
  document.body.replaceChildren(root);
  site.mockReset();
});
afterEach(() => {
  localStorage.removeItem('vesk-language');
  forgetDesktopAuth();
  history.replaceState(null, '', here);
});

const visit = (query: Record<string, string>): boolean => {
  history.replaceState(null, '', `/?${new URLSearchParams(query)}`);
  return handleDesktopAuthReturn();
};
const wish = (change: Record<string, string> = {}) => ({
  desktop_auth: 'launch',
  authorize: veskGoogleMark(),
  state,
  ...change,
});
const launchAddress = (change?: Record<string, string>) =>
  new URL(`${location.origin}/?${new URLSearchParams(wish(change))}`);

it('takes a launch from our own apps only', () => {
  expect(parseLaunchRequest(launchAddress())).toEqual({ state, scheme: 'vesk' });
  expect(parseLaunchRequest(launchAddress({ return: 'vesk-dev' })).scheme).toBe('vesk-dev');
  const foreign = 'https://elsewhere.example/api/auth/sign-in/social?provider=google';
  const wrongs: Record<string, string>[] = [
    { authorize: foreign },
    { state: state.toUpperCase() },
    { state: state.slice(1) },
    { return: 'https' },
  ];
  for (const wrong of wrongs) {
    expect(() => parseLaunchRequest(launchAddress(wrong))).toThrow('Unable to verify the sign-in');
  }
});

it('notes a launch for the way back, unless the site refuses', async () => {
  site.mockImplementation(() => new Promise(() => undefined));
  expect(visit(wish({ return: 'vesk-dev' }))).toBe(true);
  expect(location.search).toBe('');
  expect(root.textContent).toBe('Vesk구글 로그인으로 넘어가는 중…');
  expect(readPendingReturn()).toContain('vesk-dev');
  site.mockResolvedValue(Response.json({ message: '구글이 없어요.' }, { status: 501 }));
  expect(visit(wish())).toBe(true);
  expect(readPendingReturn()).toContain('"vesk"');
  await vi.waitFor(() => expect(root.textContent).toBe('Vesk구글이 없어요.'));
  expect(readPendingReturn()).toBeNull();

  expect(visit(wish({ state: '' }))).toBe(true);
  expect(root.textContent).toContain('Unable to verify');
});

it('an address that no app waits for is left to others', () => {
  expect(visit({ code: 'a'.repeat(16) })).toBe(false);
  sessionStorage.setItem('vesk-desktop-auth-return', 'no record');
  expect(visit({ desktop_auth: 'done' })).toBe(true);
  expect(root.textContent).toBe('VeskVesk 앱에서 다시 로그인하세요.');
  expect(readPendingReturn()).toBeNull();
});

it('a return without a session says so', async () => {
  const record = { state, scheme: 'vesk', vesk: true, expiresAt: Date.now() + 1000 };
  sessionStorage.setItem('vesk-desktop-auth-return', JSON.stringify(record));
  site.mockResolvedValue(Response.json({}, { status: 401 }));
  expect(visit({ desktop_auth: 'done' })).toBe(true);
  expect(readPendingReturn()).toBeNull();
  await vi.waitFor(() => expect(root.textContent).toContain('로그인을 마치지 못했습니다.'));
});

it('tells the app the code or that it failed, in time and once', () => {
  const record = { state, scheme: 'vesk', expiresAt: 1000 };
  const code = 'a-Z_0123456789xy';
  const back = (tail: string, said: object = record, now = 999) =>
    buildReturnUrl(new URL(`${location.origin}/${tail}`), said, now);
  expect(back(`?code=${code}`)).toBe(`vesk://auth/callback?state=${state}&code=${code}`);
  const failed = `vesk://auth/callback?state=${state}&error=oauth_failed`;
  expect(back('?error=PROVIDER_FAILED')).toBe(failed);
  expect(back(`?code=${code}#error=denied`)).toBe(failed);
  for (const late of [
    { expiresAt: 999 },
    { expiresAt: null },
    { state: 'x' },
    { scheme: 'https' },
  ]) {
    expect(() => back(`?code=${code}`, { ...record, ...late })).toThrow('Sign-in timed out');
  }
  for (const tail of ['', '?code=short', `?code=${code}&code=${code}`]) {
    expect(() => back(tail)).toThrow('Unable to verify sign-in');
  }
});
