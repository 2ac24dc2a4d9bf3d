import { appLog } from '~/base/app-log';
import { isRecord } from '~/base/fields';
import { phoneShell } from '~/base/phone-door';

import { makeBridgeVault } from '../back-ends/bridge-vault';
import { currentSession, vaultState } from '../session';
import { openChosen, openLastVault } from './choose-vault';
import { finishWriting } from './finish-writing';
import { isAccountVault } from './vault-identity';

/** Whether vaults can lie where the phone's other apps see them. */
export interface PhoneStorage {
  readonly supported: boolean;
  /** The user allowed it. */
  readonly ready: boolean;
  /** The folder's name, as it is shown to the user. */
  readonly base: string;
}

/** Nothing off the phone. */
export async function phoneStorageStatus(): Promise<PhoneStorage | null> {
  const status = await phoneShell()?.request('storageStatus');
  if (!isRecord(status)) return null;
  const { supported, ready, base } = status;
  return {
    supported: supported === true,
    ready: ready === true,
    base: typeof base === 'string' ? base : '',
  };
}

/**
 * Lets the user allow it, and then opens the last vault again, which the shell moves out of the app.
 * True when it is allowed.
 */
export async function grantPhoneStorage(): Promise<boolean> {
  if ((await phoneShell()?.request('storageGrant')) !== true) return false;
  const { error, path } = vaultState.get();
  if (!currentSession() || (path === null && isAccountVault()) || error !== null) {
    await finishWriting();
    appLog('info', '볼트', '모든 파일 접근을 켰다 — 휴대폰 폴더로 옮겨 다시 연다');
    await openLastVault();
  }
  return true;
}

/** Lets the user choose another place for the open vault. Like every opening, it never fails. */
export async function relocatePhoneVault(): Promise<void> {
  const session = currentSession();
  if (!session) return;
  await finishWriting(session);
  await openChosen(async () => {
    const record = await phoneShell()?.request('relocate', { key: session.key });
    if (!record) return null;
    const vault = makeBridgeVault(record);
    appLog('info', '볼트', `옮겼다 — ${vault.path ?? vault.name}`);
    return vault;
  });
}
