import { passwordLength } from '~/base/account-limits';
import { second } from '~/base/durations';
import { fieldsOf, jsonIn, textOf } from '~/base/fields';
import { endsInTime } from '~/base/patience';

import type { AccountUser, SignInWays } from './account-store';

/** Where the site's mails lead back to. */
const verifiedReturn = '/workspace?auth=verified';
const resetReturn = '/workspace?auth=reset';

/** What a shell is asked to authorise, and the only thing for which the return page starts a sign-in. */
export const veskGoogleMark = (): string =>
  `${location.origin}/api/auth/sign-in/social?provider=google`;

/** Where a sign-in with Google may lead; a build can name another place. */
const googleSite: string = import.meta.env.VESK_GOOGLE_SITE || 'https://accounts.google.com';
const googlePatience = 20 * second;
/** For answers that nobody sees to be waited for. On a weak line, a browser itself waits for minutes. */
const unseenPatience = 15 * second;

const userExists = '이미 가입된 이메일이에요. 로그인해 주세요.';
const errorTexts: ReadonlyMap<string, string> = new Map([
  ['INVALID_EMAIL_OR_PASSWORD', '이메일이나 비밀번호가 맞지 않아요.'],
  ['USER_ALREADY_EXISTS', userExists],
  ['USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL', userExists],
  ['PASSWORD_TOO_SHORT', `비밀번호는 ${passwordLength.least}자 이상이어야 해요.`],
  ['INVALID_EMAIL', '이메일 주소를 확인해 주세요.'],
  ['INVALID_PASSWORD', '비밀번호가 맞지 않아요.'],
  [
    'CREDENTIAL_ACCOUNT_NOT_FOUND',
    '이 계정은 비밀번호가 없어요(구글로 가입). 비밀번호 칸을 비우고 다시 눌러 주세요.',
  ],
  ['SESSION_EXPIRED', '로그인한 지 하루가 지났어요. 구글로 다시 로그인한 뒤 지워 주세요.'],
  [
    'EMAIL_NOT_VERIFIED',
    '아직 이메일을 확인하지 않았어요. 확인 메일을 다시 보냈어요 — 메일의 링크를 누른 뒤 로그인하세요.',
  ],
  ['INVALID_TOKEN', '링크가 만료됐거나 이미 쓴 링크예요. 비밀번호 재설정을 다시 요청해 주세요.'],
  ['PASSWORD_TOO_LONG', `비밀번호가 너무 길어요(${passwordLength.most}자까지).`],
  [
    'RESET_PASSWORD_DISABLED',
    '지금은 재설정 메일을 보낼 수 없어요. 개인정보처리방침의 문의 메일로 알려 주세요.',
  ],
]);

/** A failure in a sentence for the user. */
export class AccountError extends Error {
  override readonly name = 'AccountError';
  constructor(
    message: string,
    /** The site's word for it, such as "SESSION_EXPIRED". */
    readonly code?: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

interface SiteGreeting {
  /** Who is signed in. */
  readonly user: AccountUser | null;
  /** Missing when no site was asked: a desktop window knows by itself that nobody is signed in. */
  readonly ways?: SignInWays;
}

export async function accountSession(): Promise<SiteGreeting> {
  const answer = await authRequest('get-session', undefined, unseenPatience);
  return { user: toAccountUser(answer), ways: waysIn(answer) };
}

/** Asks the site itself, wherever it is. One that doesn't tell is taken to have all ways. */
export const accountWays = async (): Promise<SignInWays> =>
  waysIn(await authRequest('get-session?ways')) ?? { google: true, mail: true };

function waysIn(answer: unknown): SignInWays | undefined {
  const { ways } = fieldsOf(answer);
  const { google, mail } = fieldsOf(ways);
  return ways === undefined ? undefined : { google: google === true, mail: mail === true };
}

export const accountSignInEmail = async (email: string, password: string): Promise<AccountUser> =>
  signedInUser(
    await authRequest('sign-in/email', {
      email: email.trim(),
      password,
      callbackURL: verifiedReturn,
    }),
  );

/** Creates an account. It is signed in at once unless the address must be confirmed first. */
export async function accountSignUp(
  email: string,
  password: string,
): Promise<{ readonly user: AccountUser; readonly signedIn: boolean }> {
  const address = email.trim();
  const [name] = address.split('@', 1);
  const wish = { email: address, password, name, callbackURL: verifiedReturn };
  const answer = await authRequest('sign-up/email', wish);
  return { user: signedInUser(answer), signedIn: Boolean(fieldsOf(answer).token) };
}

/** Leaves the page for Google, which leads back to `target`. */
export async function accountGoogle(target: string): Promise<void> {
  const wish = { provider: 'google', callbackURL: target, errorCallbackURL: target };
  const answer = authRequest('sign-in/social', wish);
  if (!(await endsInTime(answer, googlePatience))) {
    throw new AccountError(
      `로그인 서버가 ${googlePatience / second}초 동안 답하지 않았어요. 네트워크를 확인하고 Vesk 앱에서 다시 시도해 주세요.`,
    );
  }
  const url = textOf(fieldsOf(await answer).url);
  // Origins, since "javascript://accounts.google.com/…" has the right host, too.
  if (!URL.canParse(url) || new URL(url).origin !== new URL(googleSite).origin) {
    throw new AccountError('구글 로그인 주소를 만들지 못했습니다.');
  }
  location.assign(url);
}

/** Signs in with the one-time code that a shell brought back from the browser. */
export const accountRedeem = async (token: string): Promise<AccountUser> =>
  signedInUser(await authRequest('one-time-token/verify', { token }));

export async function accountRequestReset(email: string): Promise<void> {
  await authRequest('request-password-reset', { email: email.trim(), redirectTo: resetReturn });
}

export async function accountResetPassword(token: string, newPassword: string): Promise<void> {
  await authRequest('reset-password', { token, newPassword });
}

export async function accountSignOut(): Promise<void> {
  await authRequest('sign-out', {}, unseenPatience);
}

/** Accounts made with Google have no password. */
export async function accountDeleteAccount(password?: string): Promise<void> {
  await authRequest('delete-user', password ? { password } : {});
}

function toAccountUser(answer: unknown): AccountUser | null {
  const { id, email } = fieldsOf(fieldsOf(answer).user);
  return typeof id === 'string' ? { id, email: textOf(email) || null } : null;
}

function signedInUser(answer: unknown): AccountUser {
  const user = toAccountUser(answer);
  if (!user) throw new AccountError('로그인 서버의 답을 읽지 못했어요. 다시 시도해 주세요.');
  return user;
}

/** Fails, too, when the line breaks within the answer: half of one would say that nobody is signed in. */
async function ask(address: string, request: RequestInit) {
  const answer = await fetch(address, request);
  return { answer, body: jsonIn(await answer.text()) };
}

/**
 * Asks the site's account server; with a body it is a POST. With `patience`, it fails after so many ms. Resolves to null
 * for an answer that isn't JSON.
 */
async function authRequest(path: string, body?: object, patience?: number): Promise<unknown> {
  const request = {
    ...(patience !== undefined && { signal: AbortSignal.timeout(patience) }),
    ...(body && {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }),
  };
  const { answer, body: said } = await ask(`${location.origin}/api/auth/${path}`, request).catch(
    (cause: unknown) => {
      const text = '로그인 서버에 연결하지 못했어요. 네트워크를 확인하고 다시 시도해 주세요.';
      throw new AccountError(text, undefined, { cause });
    },
  );
  if (answer.ok) return said;
  if (answer.status === 429) {
    throw new AccountError('요청이 너무 잦아요. 1분쯤 뒤에 다시 시도해 주세요.', 'RATE_LIMITED');
  }
  const code = textOf(fieldsOf(said).code);
  const text = errorTexts.get(code) ?? textOf(fieldsOf(said).message);
  throw new AccountError(text || `로그인 서버 오류(${answer.status})`, code || undefined);
}
