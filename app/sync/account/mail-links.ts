import { createElement } from 'react';

import { modal } from '~/ui/layers';
import { notice } from '~/ui/notices';

import { NewPasswordForm } from './new-password-form';

/** Answers the link of a mail that led to this page, and takes it out of the address: a reload answers nothing. */
export function handleAuthLinks(): void {
  const address = new URL(location.href);
  const query = address.searchParams;
  const kind = query.get('auth');
  if (kind !== 'reset' && kind !== 'verified') return;
  const token = query.get('token');
  const hasFailed = query.has('error');
  for (const key of ['auth', 'token', 'error']) query.delete(key);
  history.replaceState(history.state, '', address);

  if (kind === 'verified') {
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
