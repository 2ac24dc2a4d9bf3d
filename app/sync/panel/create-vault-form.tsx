import { useState } from 'react';

import { longestVaultName } from '~/base/account-limits';
import { ShownInput } from '~/ui/shown-text';
import { openAccountVault } from '~/vault/opening/choose-vault';

import { accountErrorText } from '../account/account-store';

/** Makes the first vault of an account, and opens it. */
export function CreateVaultForm({ owner }: { readonly owner: string }) {
  const [name, setName] = useState('내 볼트');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');

  const submit = async () => {
    setIsBusy(true);
    setError('');
    try {
      const { createFirstVault } = await import('../cloud/cloud-vaults');
      const vault = await createFirstVault(owner, name.trim());
      await openAccountVault(owner, vault.id, vault.name);
    } catch (failure) {
      setError(accountErrorText(failure));
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <form
      className="vk-make-vault"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <ShownInput
        className="vk-input"
        aria-label="볼트 이름"
        maxLength={longestVaultName}
        autoComplete="off"
        text={name}
        onChange={({ currentTarget }) => setName(currentTarget.value)}
      />
      <button
        type="submit"
        className="vk-button is-primary"
        disabled={isBusy || name.trim() === ''}
      >
        {isBusy ? '만드는 중…' : '새 볼트 만들기'}
      </button>
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
    </form>
  );
}
