import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { openTestSite } from '../../site/test-site-visitor';
import { leaveReturn } from './browser-sign-in';
import { launchSignIn, readSignInReturn } from './sign-in-address';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vesk-sign-in-'));
});
afterEach(() => rm(folder, { recursive: true }));

const state = '0123456789abcdef'.repeat(4);
const back = `vesk://auth/callback?state=${state}`;
const code = 'a-Z_0123456789xy';

test.each([
  [`${back}&code=${code}`, { state, code }],
  [`${back}&error=oauth_failed`, { state, error: expect.stringContaining('다시 시도해 주세요') }],
  [`${back}&code=short`, { state, error: expect.anything() }],
  [`vesk://auth/callback?state=../../a&code=${code}`, undefined],
  [`vesk://note/callback?state=${state}&code=${code}`, undefined],
  [`https://auth/callback?state=${state}&code=${code}`, undefined],
  ['vesk:', undefined],
])('a browser that comes back by %s', (address, outcome) => {
  expect(readSignInReturn(address)).toEqual(outcome);
});

test('an address is left only where a sign-in waits for it', async () => {
  await leaveReturn(folder, `${back}&code=${code}`);
  expect(await readdir(folder)).toEqual([]);
  await writeFile(join(folder, state), '');
  await leaveReturn(folder, `vesk://auth/callback?state=${'0'.repeat(64)}&code=${code}`);
  await leaveReturn(folder, `${back}&code=${code}`);
  expect(await readdir(folder)).toEqual([state]);
  expect(await readFile(join(folder, state), 'utf8')).toBe(`${back}&code=${code}\n`);
});

test('no browser opens for a sign-in that can only fail', async () => {
  const site = await openTestSite();
  const { origin } = site.visitor();
  const wish = (path: string) => launchSignIn(`http://127.0.0.1:8376${path}`, origin);
  await expect(wish('/api/auth/sign-in/social?provider=other')).rejects.toThrow(
    'Invalid desktop authorization',
  );
  const google = '/api/auth/sign-in/social?provider=google';
  await expect(wish(google)).rejects.toThrow('이 사이트에서는 구글로 로그인할 수 없어요.');
  await site.close();
  await expect(wish(google)).rejects.toThrow(`Vesk 사이트(${origin})에 연결하지 못했어요.`);
});
