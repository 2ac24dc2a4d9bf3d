import { useState } from 'react';

import { Icon } from '~/ui/icon';
import { expectedScreen } from '~/ui/lazy-screen';

import { accountStore } from '../account/account-store';
import { syncStateStore, syncTone } from '../wiring/sync-state';
import { avatarLetter } from './avatar-letter';

import './account-button.css';

export const AccountDialog = expectedScreen(
  () => import('./account-dialog').then((file) => file.AccountDialog),
  null,
);

/** For the foot of the rail: who is signed in, and whether sync needs them. */
export function AccountButton() {
  const user = accountStore.use((account) => account.user);
  const tone = syncStateStore.use(syncTone);
  const [isOpen, setIsOpen] = useState(false);
  const needsUser = tone === 'bad' || tone === 'ask';
  const label = user
    ? `계정 — ${user.email ?? ''}${needsUser ? ' · 동기화 확인 필요' : ''}`
    : '로그인';
  return (
    <>
      <button
        type="button"
        className={`vk-account${needsUser ? ` is-${tone}` : ''}`}
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        title={user ? (user.email ?? '계정') : '로그인'}
        onClick={() => setIsOpen(!isOpen)}
      >
        {user ? <i>{avatarLetter(user.email)}</i> : <Icon id="user" size={21} />}
      </button>
      {isOpen && <AccountDialog onClose={() => setIsOpen(false)} />}
    </>
  );
}
