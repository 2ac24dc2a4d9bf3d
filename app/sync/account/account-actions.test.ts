import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { appLogStore, clearAppLog } from '~/base/app-log';
import { openBrowser } from '~/vault/storm/storm-weather';

import { openTestSite } from '../../../hosts/site/test-site-visitor';
import { deleteAccount, signInWithEmail, signOut, signUpWithEmail } from './account-actions';
import { accountStore } from './account-store';
import { startAccount } from './start-account';

let site: Awaited<ReturnType<typeof openTestSite>>;
beforeAll(async () => {
  site = await openTestSite();
});
afterAll(() => site.close());

const signedOut = { ready: false, user: null, busy: false, error: null };
beforeEach(() => {
  clearAppLog();
  accountStore.set(signedOut);
  openBrowser();
  const visitor = site.visitor();
  vi.stubGlobal('location', { origin: visitor.origin });
  vi.stubGlobal('fetch', async (address: string, request?: RequestInit) => {
    const text = request?.body;
    const body: unknown = typeof text === 'string' ? JSON.parse(text) : undefined;
    const path = new URL(address).pathname;
    const { status, json } = await visitor.ask(request?.method ?? 'GET', path, body, {
      'content-type': 'application/json',
    });
    return new Response(JSON.stringify(json ?? null), { status });
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  accountStore.set(signedOut);
});

test('an account comes, leaves, comes back and goes', async () => {
  const email = () => accountStore.get().user?.email;
  await startAccount();
  expect(accountStore.get()).toEqual({
    ...signedOut,
    ready: true,
    ways: { google: false, mail: false },
  });
  expect(await signUpWithEmail(' a@vesk.example ', 'password')).toBe('signed-in');
  expect(email()).toBe('a@vesk.example');
  await signOut();
  expect(email()).toBeUndefined();

  await expect(signInWithEmail('a@vesk.example', 'passwort')).rejects.toThrow('맞지 않아요');
  expect(accountStore.get()).toMatchObject({
    busy: false,
    error: '이메일이나 비밀번호가 맞지 않아요.',
  });
  await signInWithEmail('a@vesk.example', 'password');
  // Another tab signs out: this one finds out when it is looked at.
  await fetch(`${location.origin}/api/auth/sign-out`, { method: 'POST', body: '{}' });
  window.dispatchEvent(new Event('focus'));
  await expect.poll(email).toBeUndefined();

  await signInWithEmail('a@vesk.example', 'password');
  await deleteAccount('password');
  expect(email()).toBeUndefined();
  await expect(signInWithEmail('a@vesk.example', 'password')).rejects.toThrow('맞지 않아요');
  expect(appLogStore.get().map(({ text }) => text.split(' — ')[0])).toEqual([
    '가입했다',
    '로그아웃했다',
    '이메일 로그인',
    '로그인했다',
    '로그인이 끝났다',
    '로그인했다',
    '계정을 지웠다',
    '이메일 로그인',
  ]);
});
