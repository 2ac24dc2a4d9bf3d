import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import {
  accountDeleteAccount,
  accountGoogle,
  accountRequestReset,
  accountSession,
  accountSignInEmail,
  accountSignOut,
  accountSignUp,
  accountWays,
} from './account-client';

const request = vi.fn<(address: string, request?: RequestInit) => Promise<Response>>();
const assign = vi.fn();

beforeEach(() => {
  vi.stubGlobal('fetch', request);
  vi.stubGlobal('location', { origin: 'https://vesk.example', assign });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

const answer = (status: number, body: unknown) =>
  request.mockResolvedValueOnce(
    new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }),
  );

/** The path and body of the last request. */
const sent = () => {
  const [address, { method, body } = {}] = request.mock.lastCall ?? [];
  return [method, address, typeof body === 'string' ? JSON.parse(body) : body];
};

const user = { id: 'user-1', email: 'a@vesk.example', name: 'a' };
const accountUser = { id: 'user-1', email: 'a@vesk.example' };

describe('requests', () => {
  it('ask who is signed in, and what the site can do', async () => {
    answer(200, { user, ways: { google: false, mail: true } });
    expect(await accountSession()).toEqual({
      user: accountUser,
      ways: { google: false, mail: true },
    });
    expect(sent()).toEqual([undefined, 'https://vesk.example/api/auth/get-session', undefined]);
    answer(200, null);
    expect(await accountSession()).toEqual({ user: null });
    answer(200, null);
    expect(await accountWays()).toEqual({ google: true, mail: true });
  });

  it('sign up with a tidy address, at once or after a mail', async () => {
    answer(200, { user, token: 'set' });
    expect(await accountSignUp(' a@b@vesk.example ', ' p ')).toEqual({
      user: accountUser,
      signedIn: true,
    });
    expect(sent()).toEqual([
      'POST',
      'https://vesk.example/api/auth/sign-up/email',
      {
        email: 'a@b@vesk.example',
        password: ' p ',
        name: 'a',
        callbackURL: '/workspace?auth=verified',
      },
    ]);
    answer(200, { user, token: null });
    expect(await accountSignUp('a@vesk.example', 'p')).toMatchObject({ signedIn: false });
  });

  it('leave out the password that an account doesn’t have', async () => {
    answer(200, {});
    await accountDeleteAccount('');
    expect(sent()[2]).toEqual({});
    answer(200, {});
    await accountDeleteAccount('secret');
    expect(sent()[2]).toEqual({ password: 'secret' });
  });
});

describe('failures', () => {
  it.each([
    [
      429,
      { code: 'INVALID_EMAIL' },
      '요청이 너무 잦아요. 1분쯤 뒤에 다시 시도해 주세요.',
      'RATE_LIMITED',
    ],
    [400, { code: 'INVALID_EMAIL' }, '이메일 주소를 확인해 주세요.', 'INVALID_EMAIL'],
    [400, { code: 'NEW', message: '새 잘못' }, '새 잘못', 'NEW'],
    [500, '<html>', '로그인 서버 오류(500)', undefined],
    [200, '<html>', '로그인 서버의 답을 읽지 못했어요. 다시 시도해 주세요.', undefined],
  ])('are sentences: %i %o', async (status, body, message, code) => {
    answer(status, body);
    await expect(accountSignInEmail('a', 'b')).rejects.toMatchObject({ message, code });
  });

  it('include a site out of reach', async () => {
    request.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    await expect(accountRequestReset('a')).rejects.toThrow('로그인 서버에 연결하지 못했어요.');
    const broken = new ReadableStream({ pull: (body) => body.error(new TypeError('network')) });
    request.mockResolvedValueOnce(new Response(broken));
    await expect(accountSession()).rejects.toThrow('로그인 서버에 연결하지 못했어요.');
  });

  it('end a sign-out that the site never answers', async () => {
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort());
    request.mockImplementationOnce(
      (_, { signal } = {}) =>
        new Promise((_resolve, reject) => signal?.aborted && reject(signal.reason)),
    );
    await expect(accountSignOut()).rejects.toThrow('로그인 서버에 연결하지 못했어요.');
  });
});

describe('Google', () => {
  it('is where the page goes, and nowhere else', async () => {
    const url = 'https://accounts.google.com/o/oauth2/v2/auth?state=1';
    answer(200, { url });
    await accountGoogle('https://vesk.example/workspace');
    expect(assign).toHaveBeenCalledExactlyOnceWith(url);
    for (const other of [
      undefined,
      'javascript://accounts.google.com/%0aalert(1)',
      'https://accounts.google.com.evil.example/',
      'http://accounts.google.com/',
    ]) {
      answer(200, { url: other });
      await expect(accountGoogle('/')).rejects.toThrow('구글 로그인 주소를 만들지 못했습니다.');
    }
    expect(assign).toHaveBeenCalledOnce();
  });

  it('isn’t waited for longer than 20 seconds', async () => {
    vi.useFakeTimers();
    try {
      request.mockReturnValueOnce(new Promise(() => {}));
      const failure = expect(accountGoogle('/')).rejects.toThrow('20초 동안 답하지 않았어요');
      await vi.advanceTimersByTimeAsync(20_000);
      await failure;
    } finally {
      vi.useRealTimers();
    }
  });
});
