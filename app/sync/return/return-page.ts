import { minute } from '~/base/durations';
import { fieldsOf, textOf } from '~/base/fields';

import { AccountError, accountGoogle, veskGoogleMark } from '../account/account-client';
import { forgetDesktopAuth, notePendingReturn, readPendingReturn } from './pending-return';
import { translate } from './return-language';

import './return-page.css';

const lifetime = 10 * minute;
const schemes = ['vesk', 'vesk-dev'];
const isState = (text: string): boolean => /^[0-9a-f]{64}$/.test(text);
const isCode = (text: string): boolean => /^[\w-]{16,2048}$/.test(text);

/**
 * The browser's side of a sign-in with Google that an app began: leads to Google, and from there back to the
 * app with a code for its own session. False when the address is another one's business.
 */
export function handleDesktopAuthReturn(): boolean {
  const address = new URL(location.href);
  try {
    if (address.searchParams.get('desktop_auth') === 'launch') launch(address);
    else {
      const record = readPendingReturn();
      if (record === null) return false;
      void finishDesktopAuth(address, JSON.parse(record));
    }
  } catch (error) {
    fail(error);
  }
  return true;
}

function launch(address: URL): void {
  const wish = parseLaunchRequest(address);
  notePendingReturn({ ...wish, vesk: true, expiresAt: Date.now() + lifetime });
  clearAddress();
  showAuthMessage('구글 로그인으로 넘어가는 중…');
  accountGoogle(`${location.origin}/?desktop_auth=done`).catch(fail);
}

/** What the app asks for. Fails with a sentence when no app of ours would ask so. */
export function parseLaunchRequest({ searchParams: query }: URL): {
  readonly state: string;
  readonly scheme: string;
  readonly challenge?: string;
} {
  const state = query.get('state') ?? '';
  const scheme = query.get('return') || 'vesk';
  if (query.get('authorize') !== veskGoogleMark() || !isState(state) || !schemes.includes(scheme)) {
    throw new AccountError(
      translate('로그인 요청을 확인할 수 없습니다. Vesk 앱에서 다시 로그인해 주세요.'),
    );
  }
  const challenge = query.get('challenge');
  return { state, scheme, ...(challenge && { challenge }) };
}

/** Gets a code for the session that Google's sign-in has just begun, and hands it to the app. */
async function finishDesktopAuth(address: URL, record: unknown): Promise<void> {
  // Before anything else: one record serves one return.
  clearAddress();
  forgetDesktopAuth();
  try {
    const back = new URL(address);
    if (!back.searchParams.has('error')) back.searchParams.set('code', await fetchCode(record));
    const url = buildReturnUrl(back, record);
    showAuthMessage('Vesk 앱에서 로그인을 마무리하세요.', url);
    location.assign(url);
  } catch (error) {
    fail(error);
  }
}

async function fetchCode(record: unknown): Promise<string> {
  const query = new URLSearchParams({ challenge: textOf(fieldsOf(record).challenge) });
  const answer = await fetch(`/api/auth/one-time-token/generate?${query}`).catch(() => undefined);
  const said: unknown = answer?.ok ? await answer.json().catch(() => null) : null;
  const code = textOf(fieldsOf(said).token);
  if (!code)
    throw new AccountError('로그인을 마치지 못했습니다. Vesk 앱에서 다시 로그인해 주세요.');
  return code;
}

/** The app's own address with the outcome. Fails with a sentence when the sign-in took too long. */
export function buildReturnUrl(
  { searchParams: query, hash }: URL,
  record: unknown,
  now = Date.now(),
): string {
  const { state, scheme: named, expiresAt } = fieldsOf(record);
  const scheme = textOf(named) || 'vesk';
  const isInTime = Number.isFinite(expiresAt) && Number(expiresAt) > now;
  if (!isState(textOf(state)) || !schemes.includes(scheme) || !isInTime) {
    throw new AccountError(
      translate('로그인 대기 시간이 끝났습니다. Vesk 앱에서 다시 로그인해 주세요.'),
    );
  }
  const outcome = new URLSearchParams({ state: textOf(state) });
  // What the site said of the failure is none of the app's business.
  if (query.has('error') || new URLSearchParams(hash.slice(1)).has('error')) {
    outcome.set('error', 'oauth_failed');
  } else {
    const [code = '', ...others] = query.getAll('code');
    if (!isCode(code) || others.length > 0) {
      throw new AccountError(
        translate('로그인 결과를 확인할 수 없습니다. Vesk 앱에서 다시 로그인해 주세요.'),
      );
    }
    outcome.set('code', code);
  }
  return `${scheme}://auth/callback?${outcome}`;
}

const clearAddress = (): void => history.replaceState(null, '', '/');

function fail(error: unknown): void {
  clearAddress();
  forgetDesktopAuth();
  const isSentence = error instanceof AccountError;
  showAuthMessage(isSentence ? error.message : 'Vesk 앱에서 다시 로그인하세요.');
}

/** Fills the page with this text, and with the way back to the app where there is one. */
function showAuthMessage(text: string, link?: string): void {
  document.title = 'Vesk 로그인';
  const view = make('main', '');
  view.className = 'vk-return';
  view.append(make('h1', 'Vesk'), make('p', text));
  if (link !== undefined) {
    const button = make('a', 'Vesk 앱으로 돌아가기');
    button.className = 'vk-button is-primary';
    button.href = link;
    const hint =
      '앱 열기 안내가 나오면 Vesk 열기를 고르세요. 앱으로 돌아간 뒤 이 탭은 닫아도 됩니다.';
    view.append(button, make('small', hint));
  }
  document.getElementById('root')?.replaceChildren(view);
}

function make<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  text: string,
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  element.textContent = text;
  return element;
}
