import { useState } from 'react';

import { ShownInput } from '~/ui/shown-text';

import { requestPasswordReset } from './account-actions';
import { accountErrorText } from './account-store';

interface ResetMailFormProps {
  readonly initial: string;
  /** To the form for signing in. */
  readonly back: () => void;
}

/** Asks for a mail with a link that leads to a new password. Stands in the place of the `SignInForm`. */
export function ResetMailForm({ initial, back }: ResetMailFormProps) {
  const [email, setEmail] = useState(initial);
  const [isSending, setIsSending] = useState(false);
  const [mailedTo, setMailedTo] = useState('');
  const [error, setError] = useState('');

  const submit = async () => {
    setIsSending(true);
    setError('');
    try {
      await requestPasswordReset(email);
      setMailedTo(email.trim());
    } catch (failure) {
      setError(accountErrorText(failure));
    } finally {
      setIsSending(false);
    }
  };
  return (
    <div className="vk-sign-in">
      <p>
        가입한 이메일을 적으면 비밀번호를 새로 정하는 링크를 보내요. 구글로 가입했다면 비밀번호 없이
        구글로 로그인하면 돼요.
      </p>
      <form
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          void submit();
        }}
      >
        <ShownInput
          className="vk-input"
          type="email"
          aria-label="이메일"
          placeholder="이메일"
          autoComplete="username"
          autoFocus
          text={email}
          onChange={({ currentTarget }) => {
            setEmail(currentTarget.value);
            setMailedTo('');
          }}
        />
        <button
          type="submit"
          className="vk-button is-primary"
          disabled={isSending || email.trim() === ''}
          aria-busy={isSending}
        >
          {isSending ? '보내는 중…' : '재설정 메일 보내기'}
        </button>
      </form>
      {mailedTo && (
        <p className="vk-sign-in-note" role="status">
          <b>{mailedTo}</b> 이 가입된 주소라면 메일을 보냈어요. 1시간 안에 메일의 링크를 누르세요 —
          안 보이면 스팸함도 봐 주세요.
        </p>
      )}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
      <nav>
        <button type="button" className="vk-button is-quiet" onClick={back}>
          로그인으로 돌아가기
        </button>
      </nav>
    </div>
  );
}
