import { messageOf } from '~/base/error-text';

import { makePhoneRecords, recordingActions, type PhoneRecords } from './phone-records';
import { makePhoneSignIn } from './phone-sign-in';
import { makePhoneVault, unknownAction, type PhoneVaultOptions } from './phone-vault';

interface PhoneShellOptions extends Omit<PhoneVaultOptions, 'tellChange'> {
  /** Fires an event on the page's window. */
  readonly fire: (event: string, detail?: unknown) => void;
  /** Actions that this shell doesn't know, as older ones don't. */
  readonly unknown?: readonly string[];
}

export interface PhoneShell {
  /** What the page posted over `VeskNative`, and what it gets back: both JSON. */
  answer(message: string): Promise<string>;
  readonly records: PhoneRecords;
  /** Opens a link that belongs to the app. */
  takeLink(address: string): void;
  close(): void;
}

/** The phone's own side of `VeskNative`, for a page that runs elsewhere. */
export function makePhoneShell({ fire, unknown = [], ...options }: PhoneShellOptions): PhoneShell {
  const records = makePhoneRecords();
  const signIn = makePhoneSignIn((address) => records.visits.push(address));
  const own = { ...recordingActions(records), ...signIn.actions };
  const vault = makePhoneVault({
    ...options,
    tellChange: (change) => fire('vesk:vault-change', change),
  });
  const actionOf = (name: string) => {
    if (unknown.includes(name)) return unknownAction;
    return Object.hasOwn(own, name) ? own[name] : vault.actionOf(name);
  };
  return {
    records,
    takeLink: signIn.takeLink,
    close: () => vault.close(),
    async answer(message) {
      const { id, action, input } = Object(JSON.parse(message));
      try {
        return JSON.stringify({ id, result: (await actionOf(String(action))?.(input)) ?? null });
      } catch (error) {
        return JSON.stringify({ id, error: messageOf(error) });
      }
    },
  };
}
