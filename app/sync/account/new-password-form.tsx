import { useState } from 'react';

import { notice } from '~/ui/notices';

import { resetPassword } from './account-actions';
import { accountErrorText } from './account-store';
import { SecretInput } from './secret-input';

import './account-form.css';

/** In UTF-16 units, as the site counts them. */
const shortestPassword = 8;

interface NewPasswordFormProps {
  /** From the link in the mail. */
  readonly token: string;
  readonly close: () => void;
}

/** The body of the dialog to which the link of a reset mail leads. */
export function NewPasswordForm({ token, close }: NewPasswordFormProps) {
  const [password, setPassword] = useState('');
  const [again, setAgain] = useState('');
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState('');

  const isShort = password.length < shortestPassword;
  const hint =
    password !== '' && isShort
      ? `${shortestPassword}자 이상이어야 해요.`
      : again !== '' && again !== password
        ? '두 칸이 달라요.'
        : '';
  const submit = async () => {
    setIsSaving(true);
    setError('');
    try {
      await resetPassword(token, password);
      close();
      notice('비밀번호를 새로 정했어요. 모든 기기에서 로그아웃됐으니 새 비밀번호로 로그인하세요.', {
        tone: 'ok',
        timeout: 10_000,
      });
    } catch (failure) {
      setError(accountErrorText(failure));
      setIsSaving(false);
    }
  };
  return (
    <form
      className="vk-account-form"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <p>새 비밀번호를 정하세요. 바꾸면 이 계정으로 로그인한 모든 기기가 로그아웃돼요.</p>
      <label>
        <b>새 비밀번호 ({shortestPassword}자 이상)</b>
        <SecretInput autoFocus autoComplete="new-password" text={password} onType={setPassword} />
      </label>
      <label>
        <b>한 번 더</b>
        <SecretInput autoComplete="new-password" text={again} onType={setAgain} />
      </label>
      {hint && <p className="vk-error">{hint}</p>}
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
      <footer>
        <button type="button" className="vk-button" onClick={close}>
          취소
        </button>
        <button
          type="submit"
          className="vk-button is-primary"
          disabled={isSaving || isShort || again !== password}
        >
          {isSaving ? '바꾸는 중…' : '비밀번호 바꾸기'}
        </button>
      </footer>
    </form>
  );
}
