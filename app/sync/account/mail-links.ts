import { createElement } from 'react';

import { modal } from '~/ui/layers';
import { notice } from '~/ui/notices';

import { NewPasswordForm } from './new-password-form';

/**
 * Answers the link of a mail that led to this page, or a way back from Google that leads to no account, and takes it
 * out of the address: a reload answers nothing.
 */
export function handleAuthLinks(): void {
  const address = new URL(location.href);
  const query = address.searchParams;
  const kind = query.get('auth');
  const token = query.get('token');
  const hasFailed = query.has('error');
  const googleFailure = kind === null && googleFailures.get(query.get('error') ?? '');
  if (kind !== 'reset' && kind !== 'verified' && !googleFailure) return;
  for (const key of ['auth', 'token', 'error']) query.delete(key);
  history.replaceState(history.state, '', address);

  if (googleFailure) fail(googleFailure);
  else if (kind === 'verified') {
    if (hasFailed) fail(notVerified);
    else notice(verified, { tone: 'ok', timeout: 10_000 });
  } else if (token && !hasFailed) {
    modal({
      title: '새 비밀번호',
      body: (close) => createElement(NewPasswordForm, { token, close }),
    });
  } else fail(noReset);
}

const fail = (text: string) => notice(text, { tone: 'error', timeout: 12_000 });

const verified = '이메일을 확인했어요. 다른 기기의 Vesk 앱에서는 이메일과 비밀번호로 로그인하세요.';
const notVerified =
  '확인 링크가 만료됐거나 맞지 않아요. 앱에서 이메일로 로그인하면 새 확인 메일이 가요.';
const noReset =
  '재설정 링크가 만료됐거나 이미 쓴 링크예요. 로그인 칸의 "비밀번호를 잊었어요"에서 다시 요청하세요.';

const notSignedIn = '구글 로그인을 마치지 못했어요. 다시 시도해 주세요.';
/** By the site's words for them. */
const googleFailures: ReadonlyMap<string, string> = new Map([
  ['ACCESS_DENIED', notSignedIn],
  ['INVALID_STATE', notSignedIn],
  ['PROVIDER_FAILED', notSignedIn],
  [
    'ACCOUNT_NOT_LINKED',
    '이 이메일로 가입한 계정이 이미 있어요. 이메일과 비밀번호로 로그인해 주세요.',
  ],
]);
