const storageKey = 'vesk-desktop-auth-return';

/** A sign-in that an app began, noted in this tab while the browser is at Google. */
interface PendingAuthReturn {
  /** By which the app knows its own sign-in again. */
  readonly state: string;
  /** The app's kind of address. */
  readonly scheme: string;
  /** The hash of a secret that the app keeps: only with it the code that it gets is worth anything. */
  readonly challenge?: string;
  readonly vesk: true;
  readonly expiresAt: number;
}

/** Replaces an earlier one. */
export const notePendingReturn = (record: PendingAuthReturn): void =>
  sessionStorage.setItem(storageKey, JSON.stringify(record));

export const readPendingReturn = (): string | null => sessionStorage.getItem(storageKey);

/** A sign-in that was left is not taken up again in the same tab. */
export function forgetDesktopAuth(): void {
  try {
    sessionStorage.removeItem(storageKey);
  } catch {
    // Nothing is kept where nothing can be.
  }
}
