import { expect, test } from 'vitest';

import { createStore } from '~/base/store';

import { remote } from './phone-asks';
import { startRelay, type AccountState } from './start-relay';

test('a phone knows whether it has a desktop to ask', async () => {
  const [user, error] = [{ id: 'a' }, '연결하지 못했어요.'];
  const account = createStore<AccountState>({ ready: false, user: null, error: null });
  await startRelay(account);
  const isAlone = () => remote.get().error.startsWith('로그인하면');
  expect(isAlone()).toBe(false);
  for (const [state, expected] of [
    // The site didn't answer: it is worth a try.
    [{ ready: true, user: null, error }, false],
    [{ ready: true, user: null, error: null }, true],
    // A wrong password, for one.
    [{ ready: true, user: null, error }, true],
    [{ ready: true, user, error: null }, false],
    [{ ready: true, user: null, error: null }, true],
  ] as const) {
    account.set(state);
    expect(isAlone(), JSON.stringify(state)).toBe(expected);
  }
});
