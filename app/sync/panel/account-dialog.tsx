import { Backdrop } from '~/ui/backdrop';
import { Icon } from '~/ui/icon';
import { modal } from '~/ui/layers';
import '~/ui/popover.css';

import { signOut } from '../account/account-actions';
import { accountStore } from '../account/account-store';
import { SignInForm } from '../account/sign-in-form';
import { avatarLetter } from './avatar-letter';
import { DeleteAccountForm } from './delete-account-form';
import { VaultSection } from './open-vault-section';
import { SyncPanel } from './sync-panel';

import './account-dialog.css';

interface AccountDialogProps {
  readonly onClose: () => void;
}

/** The account, the open vault and how both are getting on. */
export function AccountDialog({ onClose }: AccountDialogProps) {
  const user = accountStore.use((account) => account.user);
  const name = user ? (user.email ?? '계정') : '로그인';
  return (
    <Backdrop onClose={onClose}>
      <div
        className="vk-pop vk-account-dialog"
        role="dialog"
        aria-modal
        aria-label="계정"
        tabIndex={-1}
      >
        <header>
          {user ? (
            <i className="vk-avatar" aria-hidden>
              {avatarLetter(user.email)}
            </i>
          ) : (
            <Icon id="user" size={18} />
          )}
          <b title={user?.email ?? undefined}>{name}</b>
          <button type="button" className="vk-button is-icon" aria-label="닫기" onClick={onClose}>
            <Icon id="x" />
          </button>
        </header>
        {user ? <SignedIn onClose={onClose} /> : <SignInForm />}
      </div>
    </Backdrop>
  );
}

function SignedIn({ onClose }: AccountDialogProps) {
  const leave = () => {
    onClose();
    // The store shows why it failed.
    signOut().catch(() => undefined);
  };
  const askToDelete = () => {
    onClose();
    modal({ title: '계정 삭제', body: (close) => <DeleteAccountForm close={close} /> });
  };
  return (
    <>
      <VaultSection onClose={onClose} />
      <section className="vk-account-part">
        <h3>
          <Icon id="cloud" size={13} />
          동기화
        </h3>
        <SyncPanel />
      </section>
      <footer>
        <button type="button" className="vk-button is-quiet" onClick={leave}>
          로그아웃
        </button>
        <button type="button" className="vk-button is-quiet is-danger" onClick={askToDelete}>
          계정 삭제
        </button>
      </footer>
    </>
  );
}
