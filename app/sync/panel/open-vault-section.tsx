import { useEffect, useState } from 'react';

import { Icon } from '~/ui/icon';
import { closeVault } from '~/vault/opening/open-vault';
import {
  grantPhoneStorage,
  phoneStorageStatus,
  relocatePhoneVault,
  type PhoneStorage,
} from '~/vault/opening/phone-storage';
import { isAccountVault } from '~/vault/opening/vault-identity';
import { vaultState } from '~/vault/session';
import { phonePaneStore } from '~/workspace/phone-panes';

import { accountErrorText } from '../account/account-store';

interface SectionProps {
  /** Closes the dialog that the section stands in. */
  readonly onClose: () => void;
}

/** Which vault is open, and the way to another one. */
export function VaultSection({ onClose }: SectionProps) {
  const name = vaultState.use((vault) => (vault.phase === 'ready' ? vault.name : ''));
  if (!name) return null;
  const change = () => {
    onClose();
    phonePaneStore.set('main');
    void closeVault();
  };
  return (
    <section className="vk-account-part">
      <h3>
        <Icon id="columns" size={13} />
        볼트
      </h3>
      <p className="vk-account-line">
        <b title={name}>{name}</b>
        <button type="button" className="vk-button is-quiet" onClick={change}>
          바꾸기
        </button>
      </p>
      <StoragePlace onClose={onClose} />
    </section>
  );
}

const insideApp = '앱 안에 저장 — 다른 앱에서 보이지 않고 앱을 지우면 같이 지워져요';

/** On a phone: where the open vault lies, and the way to another place. */
function StoragePlace({ onClose }: SectionProps) {
  const path = vaultState.use((vault) => vault.path);
  const isOfAccount = vaultState.use(isAccountVault);
  const [storage, setStorage] = useState<PhoneStorage | null>(null);
  const [grants, setGrants] = useState(0);
  const [error, setError] = useState('');
  useEffect(() => {
    let isShown = true;
    phoneStorageStatus().then(
      (status) => isShown && setStorage(status),
      () => undefined,
    );
    return () => {
      isShown = false;
    };
  }, [path, grants]);
  if (!storage?.supported || (path === null && !isOfAccount)) return null;

  const grant = async () => {
    setError('');
    try {
      await grantPhoneStorage();
      setGrants((count) => count + 1);
    } catch (failure) {
      setError(accountErrorText(failure));
    }
  };
  const relocate = () => {
    onClose();
    void relocatePhoneVault();
  };
  return (
    <>
      <p className="vk-account-line is-place">
        <small title={path ?? insideApp}>{path === null ? insideApp : `휴대폰 › ${path}`}</small>
        {!storage.ready && (
          <button type="button" className="vk-button is-quiet" onClick={() => void grant()}>
            {storage.base} 에 두기
          </button>
        )}
        {storage.ready && path !== null && (
          <button type="button" className="vk-button is-quiet" onClick={relocate}>
            위치 바꾸기
          </button>
        )}
      </p>
      {error && (
        <p className="vk-error" role="alert">
          {error}
        </p>
      )}
    </>
  );
}
