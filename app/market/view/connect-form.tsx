import { useEffect, useState } from 'react';

import { marketErrorText } from '~/base/market-door';
import { takeOffStyleLayers } from '~/workspace/look/style-layers';

import { connectMarket } from '../market-account';

import './connect-form.css';

/** Takes the keys of a paper account to the shell. The page doesn't keep them. */
export function ConnectForm() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');
  const [isTyping, setIsTyping] = useState(false);
  // A style sheet of the vault could tell a server what the fields hold.
  useEffect(() => (isTyping ? takeOffStyleLayers() : undefined), [isTyping]);

  const connect = async (keys?: { readonly keyId: string; readonly secret: string }) => {
    if (isBusy) return;
    setIsBusy(true);
    setError('');
    try {
      await connectMarket(keys);
    } catch (failure) {
      setError(marketErrorText(failure));
    }
    setIsBusy(false);
  };
  const field = {
    className: 'vk-input',
    spellCheck: false,
    autoComplete: 'off',
    maxLength: 200,
    'aria-invalid': error !== '',
  } as const;
  return (
    <form
      className="vk-connect"
      onFocus={() => setIsTyping(true)}
      onBlur={({ currentTarget }) => setIsTyping(keysIn(currentTarget).some(Boolean))}
      onSubmit={(event) => {
        event.preventDefault();
        const [keyId = '', secret = ''] = keysIn(event.currentTarget);
        void connect({ keyId, secret });
      }}
    >
      <h2>Alpaca 연결</h2>
      <p>
        미국 주식 시세를 Alpaca 에서 받아요. <b>모의투자(Paper) 키</b>만 받고, 키는 이 PC 에만 잠가
        둡니다.
      </p>
      <input {...field} name="keyId" aria-label="API Key ID" placeholder="API Key ID" />
      <input
        {...field}
        type="password"
        name="secret"
        aria-label="Secret Key"
        placeholder="Secret Key"
      />
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
      {/* Not disabled while it is busy: the focus stays where it is. */}
      <div className="vk-actions">
        <button
          type="button"
          className="vk-button"
          aria-disabled={isBusy}
          onClick={() => void connect()}
        >
          .env 파일에서 가져오기
        </button>
        <button type="submit" className="vk-button is-primary" aria-disabled={isBusy}>
          {isBusy ? '확인하는 중…' : '연결'}
        </button>
      </div>
    </form>
  );
}

const keysIn = (form: HTMLFormElement): string[] =>
  [...form.querySelectorAll('input')].map(({ value }) => value);
